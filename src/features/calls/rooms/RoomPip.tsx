import { StyleSheet, View } from 'react-native';

import { useRoomStore } from '../../../calls/rooms/roomStore';
import { PersonPicture } from './PersonPicture';
import { SELF, useRoomPerson } from './useRoomPerson';

/** All that is seen of the application in the system's small window. */
export function RoomPip() {
  const first = useRoomStore(({ participants }) => participants[0]?.key);
  return (
    <View style={styles.window}>
      <PersonPicture person={useRoomPerson(first ?? SELF)} size="tile" />
    </View>
  );
}

const styles = StyleSheet.create({
  window: { ...StyleSheet.absoluteFill, zIndex: 2000 },
});
