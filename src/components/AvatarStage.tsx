import { useId, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, RadialGradient, Rect, Stop } from 'react-native-svg';

import { useTheme } from '../theme/ThemeProvider';
import { shadows } from '../theme/tokens';

/** Presents one picture on a ring, in a soft glow that takes no room. */
export function AvatarStage(props: { size: number; children: ReactNode }) {
  const theme = useTheme();
  const gradient = useId();
  const side = props.size + 8;
  const glow = Math.round(side * 2.5);
  const inset = (side - glow) / 2;
  return (
    <View style={{ width: side, height: side }}>
      <View aria-hidden style={[styles.glow, { top: inset, start: inset }]}>
        <Svg width={glow} height={glow}>
          <Defs>
            <RadialGradient id={gradient} cx="50%" cy="50%" r="50%">
              <Stop offset="0" stopColor={theme.brand} stopOpacity={0.22} />
              <Stop offset="0.3" stopColor={theme.brand} stopOpacity={0.22} />
              <Stop offset="1" stopColor={theme.brand} stopOpacity={0} />
            </RadialGradient>
          </Defs>
          <Rect width={glow} height={glow} fill={`url(#${gradient})`} />
        </Svg>
      </View>
      <View
        style={[
          shadows.medium,
          styles.ring,
          {
            width: side,
            height: side,
            borderRadius: side / 2,
            borderColor: theme.surface,
            backgroundColor: theme.surface,
          },
        ]}
      >
        {props.children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  glow: { position: 'absolute', pointerEvents: 'none' },
  ring: { borderWidth: 4, alignItems: 'center', justifyContent: 'center' },
});
