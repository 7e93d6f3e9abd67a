import { type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { typography } from '../theme/tokens';

type Props = { text: string; style?: StyleProp<TextStyle> };

/** Why a form went no further; nothing while the text is empty. */
export function FormError({ text, style }: Props) {
  const theme = useTheme();
  if (text === '') return null;
  return (
    <Text role="alert" style={[styles.text, { color: theme.danger }, style]}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: {
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
});
