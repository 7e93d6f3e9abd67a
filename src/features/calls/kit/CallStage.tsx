import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

/** Lower windows have no room for one thing under the other. */
const LOW = 480;

/** What stands above and below the avatar, in points. */
const AROUND = 430;
const AROUND_LOW = 240;
const SMALLEST = 80;

type Props = {
  /** Who it is, and how things stand. */
  heading: ReactNode;
  /** Gets the size that there is room for. */
  hero: (size: number) => ReactNode;
  heroSize: number;
  notes?: ReactNode;
};

/** The middle of a call's screen. On a phone that lies on its side, side by side. */
export function CallStage({ heading, hero, heroSize, notes }: Props) {
  const { height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isLow = height < LOW;
  const room = height - top - bottom - (isLow ? AROUND_LOW : AROUND);
  const avatar = hero(Math.max(SMALLEST, Math.min(heroSize, room)));
  if (isLow)
    return (
      <View style={styles.beside}>
        {avatar}
        <View style={styles.words}>
          {heading}
          {notes}
        </View>
      </View>
    );
  return (
    <>
      {heading}
      <View style={styles.middle}>
        {avatar}
        {notes}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  beside: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 24,
    paddingHorizontal: 24,
  },
  words: { flexShrink: 1, minWidth: 240 },
});
