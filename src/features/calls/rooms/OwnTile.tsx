import { useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { DraggableVideoTile } from '../DraggableVideoTile';
import { PersonPicture } from './PersonPicture';
import { SELF, useRoomPerson } from './useRoomPerson';

/** Whoever holds the phone, small, over the only other one. */
export function OwnTile() {
  const self = useRoomPerson(SELF);
  const insets = useSafeAreaInsets();
  return (
    <DraggableVideoTile
      width={110}
      height={150}
      side="right"
      top={useWindowDimensions().height}
      highest={insets.top + 64}
      clearance={insets.bottom + 130}
      radius={18}
      label={self.title}
    >
      <PersonPicture person={self} size="small" />
    </DraggableVideoTile>
  );
}
