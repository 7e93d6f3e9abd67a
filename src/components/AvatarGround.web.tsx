import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import type { Gradient } from '../theme/avatarColors';

type Props = { colors: Gradient; children: ReactNode };

/** The phone's gradient would measure itself here, and be drawn a second time. */
export const AvatarGround = ({ colors, children }: Props) => (
  <View
    style={[
      styles.ground,
      {
        backgroundImage: `linear-gradient(141deg, ${colors.join(', ')})`,
      } as ViewStyle,
    ]}
  >
    {children}
  </View>
);

const styles = StyleSheet.create({
  ground: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
