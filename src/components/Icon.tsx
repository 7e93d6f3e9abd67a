import Ionicons from '@expo/vector-icons/Ionicons';
import type { StyleProp, TextStyle } from 'react-native';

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

/** Says nothing to screen readers: what it stands in has the label. */
export function Icon({ name, style, ...look }: Props) {
  if (name === 'pin' || name === 'pin-outline')
    return (
      <PinIcon size={look.size} color={look.color} solid={name === 'pin'} />
    );
  return (
    <Ionicons
      aria-hidden
      name={directed(name)}
      {...look}
      style={isMirrored(name) ? [MIRRORED, style] : style}
    />
  );
}
