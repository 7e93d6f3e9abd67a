import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

/** Lower windows have no room for one thing under the other. */
const LOW = 480;

/** A phone that lies on its side. */
export const useIsLowWindow = (): boolean => useWindowDimensions().height < LOW;

/** What stands above and below the avatar, in points. */
const AROUND = 430;
const AROUND_WITH_NOTES = 460;
const AROUND_LOW = 250;
const SMALLEST = 72;

type Props = {
  /** Who it is, and how things stand. */
  heading: ReactNode;
  /** Gets the size that there is room for. */
  hero: (size: number) => ReactNode;
  heroSize: number;
  /** Only where there is room for it. */
  ornament?: ReactNode;
  notes?: ReactNode;
};

/** The middle of a call's screen; in a low window its parts stand side by side. */
export function CallStage({ heading, hero, heroSize, ornament, notes }: Props) {
  const { height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isLow = useIsLowWindow();
  const around = notes ? AROUND_WITH_NOTES : AROUND;
  const room = height - top - bottom - (isLow ? AROUND_LOW : around);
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
        {ornament}
        {notes && <View style={styles.notes}>{notes}</View>}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  // Its room is kept: the avatar never moves.
  notes: { minHeight: 68, maxWidth: '100%', marginTop: 14 },
  beside: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingHorizontal: 24,
  },
  // No wider for a longer note: nothing may move.
  words: { flexShrink: 1, width: 360, gap: 8 },
});
