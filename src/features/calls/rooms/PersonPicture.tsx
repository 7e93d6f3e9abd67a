import { StyleSheet, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { CallBackdrop } from '../kit/CallBackdrop';
import { LivePicture } from '../kit/LivePicture';
import { useFirstPicture } from '../video/useFirstPicture';
import type { RoomPerson } from './useRoomPerson';

type Props = {
  person: RoomPerson;
  /** Null where something else stands in its place. */
  avatarSize: number | null;
  isSmall?: boolean;
};

/** What somebody's camera shows, or their face. Fills what it stands in. */
export function PersonPicture({ person, avatarSize, isSmall }: Props) {
  const { streamUrl } = person;
  const { hasPicture, noteArrival } = useFirstPicture(streamUrl !== null);
  return (
    <View style={StyleSheet.absoluteFill}>
      {streamUrl !== null && (
        <LivePicture
          streamUrl={streamUrl}
          isMirrored={person.isSelf}
          isSmall={isSmall}
          onPicture={noteArrival}
        />
      )}
      {!hasPicture && (
        <View style={[StyleSheet.absoluteFill, styles.middle]}>
          <CallBackdrop variant="dark" imageUrl={person.avatarUrl} />
          {avatarSize !== null && (
            <Avatar
              name={person.name}
              url={person.avatarUrl}
              size={avatarSize}
            />
          )}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { alignItems: 'center', justifyContent: 'center' },
});
