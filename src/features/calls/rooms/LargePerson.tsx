import { StyleSheet, View } from 'react-native';

import { PersonPicture } from './PersonPicture';
import { SELF, useRoomPerson } from './useRoomPerson';

/** From edge to edge. Words stand over the own picture until somebody comes. */
export function LargePerson({ who }: { who: string }) {
  const person = useRoomPerson(who);
  return (
    <View style={StyleSheet.absoluteFill}>
      <PersonPicture person={person} size={who === SELF ? 'bare' : 'large'} />
      {who === SELF && <View style={[StyleSheet.absoluteFill, styles.tint]} />}
    </View>
  );
}

const styles = StyleSheet.create({
  tint: { backgroundColor: 'rgba(8,10,60,0.3)' },
});
