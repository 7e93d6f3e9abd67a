import { StyleSheet, View } from 'react-native';

import { useIsLowWindow } from '../kit/CallStage';
import { PersonPicture } from './PersonPicture';
import { SELF, useRoomPerson } from './useRoomPerson';

/** From edge to edge. Words stand over the own picture until somebody comes. */
export function LargePerson({ who }: { who: string }) {
  const person = useRoomPerson(who);
  const isLow = useIsLowWindow();
  return (
    <View style={StyleSheet.absoluteFill}>
      <PersonPicture
        person={person}
        avatarSize={who === SELF ? null : isLow ? 84 : 128}
      />
      {who === SELF && <View style={[StyleSheet.absoluteFill, styles.tint]} />}
    </View>
  );
}

const styles = StyleSheet.create({
  tint: { backgroundColor: 'rgba(8,10,60,0.45)' },
});
