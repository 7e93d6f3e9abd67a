import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet } from 'react-native';

const SHADE = ['rgba(5,7,28,0.6)', 'rgba(5,7,28,0)'] as const;

/** White words and buttons stand out from every picture, at its top or bottom. */
export const PictureShade = ({ at }: { at: 'top' | 'bottom' }) => (
  <LinearGradient
    colors={SHADE}
    {...(at === 'bottom' && { start: { x: 0, y: 1 }, end: { x: 0, y: 0 } })}
    style={StyleSheet.absoluteFill}
  />
);
