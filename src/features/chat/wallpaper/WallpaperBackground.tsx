import { LinearGradient } from 'expo-linear-gradient';
import { memo, type ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

import { usePaneWidth } from '../../../components/splitView';
import { isDarkTheme } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { TILE, TILE_OUTLINE } from './doodles';
import type { WallpaperPreset } from './presets';

type Props = {
  /** Null for the theme's own background. */
  preset: WallpaperPreset | null;
  children: ReactNode;
};

/** What the messages of a chat stand on. */
export function ChatWallpaper({ preset, children }: Props) {
  const theme = useTheme();
  const isDark = isDarkTheme(theme);
  return (
    <View
      style={[
        styles.fill,
        { backgroundColor: preset?.colors[0] ?? theme.chatBackground },
      ]}
    >
      {preset ? (
        <>
          <LinearGradient colors={preset.colors} style={styles.behind} />
          <DoodleLayer tint="#FFFFFF" strength={preset.isDark ? 0.07 : 0.5} />
        </>
      ) : (
        <DoodleLayer
          tint={isDark ? theme.brand : theme.bubbleOutgoing}
          strength={isDark ? 0.075 : 0.09}
        />
      )}
      {children}
    </View>
  );
}

type LayerProps = { tint: string; strength: number };

/** Covers the window's height, so that a keyboard doesn't change it. */
const DoodleLayer = memo(function DoodleLayer({ tint, strength }: LayerProps) {
  const width = usePaneWidth();
  const { height } = useWindowDimensions();
  const columns = Math.max(1, Math.round(width / TILE));
  const side = width / columns;
  const rows = Math.max(1, Math.ceil(height / side));
  return (
    <View aria-hidden style={[styles.behind, { opacity: strength }]}>
      <Svg
        width={width}
        height={rows * side}
        viewBox={`0 0 ${columns * TILE} ${rows * TILE}`}
        style={styles.whole}
      >
        {Array.from({ length: rows * columns }, (_, place) => (
          <Path
            key={place}
            d={TILE_OUTLINE}
            transform={`translate(${(place % columns) * TILE} ${Math.floor(place / columns) * TILE})`}
            fill="none"
            stroke={tint}
            strokeWidth={1.6}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        ))}
      </Svg>
    </View>
  );
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  // Its lower end may lie under the composer.
  whole: { flexShrink: 0 },
  behind: {
    ...StyleSheet.absoluteFill,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
});
