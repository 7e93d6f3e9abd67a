import { useTheme } from '../../../theme/ThemeProvider';
import { darkTheme, mixHex, type Theme, tint } from '../../../theme/themes';

export type BubbleColors = {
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

export const useBubbleColors = (isOwnMessage: boolean): BubbleColors =>
  bubbleColors(useTheme(), isOwnMessage);

export const bubbleColors = (
  theme: Theme,
  isOwnMessage: boolean,
): BubbleColors =>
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
