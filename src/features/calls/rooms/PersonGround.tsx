import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View } from 'react-native';

import { useFace } from '../../../components/useFace';
import { getAvatarGradient } from '../../../theme/avatarColors';
import { BlurredFace } from '../kit/BlurredFace';

type Props = { name: string; url: string | null };

/** Behind somebody's face: their own colours, so that people differ at a glance. */
export function PersonGround({ name, url }: Props) {
  const face = useFace(url);
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, styles.ground]}>
      <LinearGradient
        colors={getAvatarGradient(name)}
        style={StyleSheet.absoluteFill}
      />
      {face && <BlurredFace uri={face.uri} blur={48} />}
      <LinearGradient colors={SCRIM} style={StyleSheet.absoluteFill} />
    </View>
  );
}

const SCRIM = ['rgba(8,10,34,0.5)', 'rgba(8,10,34,0.78)'] as const;

const styles = StyleSheet.create({
  ground: { overflow: 'hidden', pointerEvents: 'none' },
});
