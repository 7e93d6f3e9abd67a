import { useTheme } from '../../../theme/ThemeProvider';
import { darkTheme, tint } from '../../../theme/themes';

export type BubbleColors = {
  ground: string;
  text: string;
  quiet: string;
  /** Names, mentions and topics. */
  accent: string;
  /** What stands in the bubble on a ground of its own. */
  inset: string;
  warning: string;
  danger: string;
};

export function useBubbleColors(isOwnMessage: boolean): BubbleColors {
  const theme = useTheme();
  return isOwnMessage
    ? {
        ground: theme.bubbleOutgoing,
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
        text: theme.bubbleIncomingText,
        quiet: theme.textSecondary,
        accent: theme.brand,
        inset: tint(theme.brand, 0.08),
        warning: theme.warning,
        danger: theme.danger,
      };
}
