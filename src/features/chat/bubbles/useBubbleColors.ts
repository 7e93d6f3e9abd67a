import { StyleSheet } from 'react-native';

import { useTheme } from '../../../theme/ThemeProvider';
import { darkTheme, mixHex, type Theme, tint } from '../../../theme/themes';

type Colors = {
  ground: string;
  /** Keeps a bubble apart from a wallpaper of its own colour. */
  edge: string;
  text: string;
  quiet: string;
  /** Names, mentions and topics. */
  accent: string;
  /** What stands in the bubble on a ground of its own. */
  inset: string;
  warning: string;
  danger: string;
};

const EDGE = 0.14;

const colorsIn = (theme: Theme, isOwnMessage: boolean): Colors =>
  isOwnMessage
    ? {
        ground: theme.bubbleOutgoing,
        edge: theme.bubbleOutgoing,
        text: theme.bubbleOutgoingText,
        quiet: 'rgba(255,255,255,0.78)',
        accent: theme.bubbleOutgoingText,
        inset: 'rgba(255,255,255,0.16)',
        // An own bubble is dark in both themes.
        warning: darkTheme.warning,
        danger: darkTheme.danger,
      }
    : {
        ground: theme.bubbleIncoming,
        edge: mixHex(theme.bubbleIncoming, theme.bubbleIncomingText, EDGE),
        text: theme.bubbleIncomingText,
        quiet: theme.textSecondary,
        accent: theme.brand,
        inset: tint(theme.brand, 0.08),
        warning: theme.warning,
        danger: theme.danger,
      };

const stylesFor = ({ ground, edge, text, quiet }: Colors) =>
  StyleSheet.create({
    ground: { backgroundColor: ground, borderColor: edge },
    text: { color: text },
    quiet: { color: quiet },
  });

/** `styles`: what every bubble has of them. */
export type BubbleColors = Colors & { styles: ReturnType<typeof stylesFor> };

type ByTheme = WeakMap<Theme, BubbleColors>;
// Made once for a theme: a chat draws dozens of bubbles at once.
const own: ByTheme = new WeakMap();
const others: ByTheme = new WeakMap();

export function bubbleColors(
  theme: Theme,
  isOwnMessage: boolean,
): BubbleColors {
  const byTheme = isOwnMessage ? own : others;
  let colors = byTheme.get(theme);
  if (!colors) {
    const plain = colorsIn(theme, isOwnMessage);
    colors = { ...plain, styles: stylesFor(plain) };
    byTheme.set(theme, colors);
  }
  return colors;
}

export const useBubbleColors = (isOwnMessage: boolean): BubbleColors =>
  bubbleColors(useTheme(), isOwnMessage);
