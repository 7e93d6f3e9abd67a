import Ionicons from '@expo/vector-icons/Ionicons';
import { type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';

import { fonts } from '../platform/fonts';
import { layoutDirection } from '../platform/layoutDirection';
import type { IconName } from '../theme/iconName';
import { PinIcon } from './PinIcon';

const OPPOSITES = {
  forward: 'back',
  back: 'forward',
  undo: 'redo',
  redo: 'undo',
};
const ONWARDS_OR_BACK = /^((?:arrow|chevron|caret)-)(forward|back|undo|redo)\b/;

/** "Forward" points where reading goes, also from right to left. */
function directed(name: IconName): IconName {
  if (!layoutDirection.isRtl()) return name;
  return name.replace(
    ONWARDS_OR_BACK,
    (_, kind: string, way: keyof typeof OPPOSITES) => kind + OPPOSITES[way],
  ) as IconName; // Each of these icons has its counterpart.
}

const MIRRORED = { transform: [{ scaleX: -1 }] };
/** Points there too, and has no counterpart. */
const isMirrored = (name: IconName) =>
  name === 'paper-plane' && layoutDirection.isRtl();

type Props = {
  name: IconName;
  size: number;
  color: string;
  style?: StyleProp<TextStyle>;
};

const family = Ionicons.getFontFamily();

/** Says nothing to screen readers: what it stands in has the label. */
export function Icon({ name, size, color, style }: Props) {
  if (name === 'pin' || name === 'pin-outline')
    return <PinIcon size={size} color={color} solid={name === 'pin'} />;
  const look = [isMirrored(name) && MIRRORED, style];
  // The package's own component waits for the font, and is three in one.
  if (!fonts.isLoaded(family))
    return (
      <Ionicons
        aria-hidden
        name={directed(name)}
        size={size}
        color={color}
        style={look}
      />
    );
  return (
    <Text
      aria-hidden
      selectable={false}
      allowFontScaling={false}
      style={[{ fontSize: size, color }, look, styles.glyph]}
    >
      {String.fromCodePoint(Number(Ionicons.glyphMap[directed(name)]))}
    </Text>
  );
}

const styles = StyleSheet.create({
  glyph: { fontFamily: family, fontWeight: 'normal', fontStyle: 'normal' },
});
