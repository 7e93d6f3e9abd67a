import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import type { Gradient } from '../theme/avatarColors';

type Props = { colors: Gradient; children: ReactNode };

/** The colours of somebody without a picture, from corner to corner. */
export const AvatarGround = ({ colors, children }: Props) => (
  <LinearGradient
    colors={colors}
    start={{ x: 0.1, y: 0 }}
    end={{ x: 0.9, y: 1 }}
    style={styles.ground}
  >
    {children}
  </LinearGradient>
);

const styles = StyleSheet.create({
  ground: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
