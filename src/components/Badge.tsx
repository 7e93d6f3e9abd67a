import {
  StyleSheet,
  Text,
  View,
  type StyleProp,
  type ViewStyle,
} from 'react-native';

import { t } from '../i18n';
import { useTheme } from '../theme/ThemeProvider';

type Props = {
  value?: number;
  /** Takes the place of the count. */
  label?: string;
  style?: StyleProp<ViewStyle>;
};

function textOf({ value, label }: Props): string {
  if (label) return label;
  if (value === undefined) return '';
  return value > 99 ? '99+' : String(value);
}

/** How much is unread. */
export function Badge(props: Props) {
  const theme = useTheme();
  const text = textOf(props);
  if (!text) return null;
  return (
    <View
      accessible
      role="img"
      aria-label={t('misc', 'unread', { count: text })}
      style={[styles.pill, { backgroundColor: theme.unread }, props.style]}
    >
      <Text
        maxFontSizeMultiplier={1.3}
        style={[styles.text, { color: theme.unreadText }]}
      >
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    minWidth: 20,
    minHeight: 20,
    paddingHorizontal: 6,
    borderRadius: 999,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: {
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
});
