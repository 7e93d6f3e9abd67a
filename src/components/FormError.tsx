import { type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { typography } from '../theme/tokens';
import { LiveRegion } from './LiveRegion';

const LINE = 20;

type Props = {
  text: string;
  /** What stands below stays in its place when a text comes. */
  keepsRoom?: boolean;
  style?: StyleProp<TextStyle>;
};

/** Why a form went no further; nothing while the text is empty. */
export function FormError({ text, keepsRoom = false, style }: Props) {
  const theme = useTheme();
  return (
    <LiveRegion>
      {(text !== '' || keepsRoom) && (
        <Text
          style={[
            styles.text,
            { color: theme.danger },
            keepsRoom && styles.room,
            style,
          ]}
        >
          {text}
        </Text>
      )}
    </LiveRegion>
  );
}

const styles = StyleSheet.create({
  text: {
    fontSize: typography.sizeSm,
    lineHeight: LINE,
    textAlign: 'center',
  },
  room: { minHeight: 2 * LINE },
});
