import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

const FADE_MS = 240;

type Props = { uri: string; blur: number };

/** A picture as nothing but its colours, beyond the edges of what it stands in. */
export const BlurredFace = ({ uri, blur }: Props) => (
  <Image
    source={uri}
    contentFit="cover"
    blurRadius={blur}
    transition={FADE_MS}
    cachePolicy="memory"
    style={StyleSheet.absoluteFill}
  />
);
