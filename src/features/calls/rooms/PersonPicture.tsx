import { StyleSheet, View } from 'react-native';

import { useRoomStore } from '../../../calls/rooms/roomStore';
import { Avatar } from '../../../components/Avatar';
import { LivePicture } from '../kit/LivePicture';
import { useFirstPicture } from '../video/useFirstPicture';
import { PersonGround } from './PersonGround';
import type { RoomPerson } from './useRoomPerson';

type Props = {
  person: RoomPerson;
  /** `bare`: something else stands in place of the face. */
  size: keyof typeof FACES | 'bare';
};

const FACES = { small: 44, tile: 72, large: 112 };

/** What somebody's camera shows, or their face. Fills what it stands in. */
export function PersonPicture({ person, size }: Props) {
  const { streamUrl } = person;
  const isFrontCamera = useRoomStore((room) => room.cameraFacing === 'user');
  const { hasPicture, noteArrival } = useFirstPicture(streamUrl !== null);
  return (
    <View style={StyleSheet.absoluteFill}>
      {streamUrl !== null && (
        <LivePicture
          streamUrl={streamUrl}
          isMirrored={person.isSelf && isFrontCamera}
          isSmall={size === 'small'}
          onPicture={noteArrival}
        />
      )}
      {!hasPicture && (
        <View style={[StyleSheet.absoluteFill, styles.middle]}>
          <PersonGround name={person.name} url={person.avatarUrl} />
          {size !== 'bare' && (
            <Avatar
              name={person.name}
              url={person.avatarUrl}
              size={FACES[size]}
              style={size === 'large' && styles.large}
            />
          )}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  // The own tile lies below it.
  large: { marginBottom: 64 },
  middle: { alignItems: 'center', justifyContent: 'center' },
});
