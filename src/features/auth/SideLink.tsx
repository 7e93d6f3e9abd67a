import { type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';

import { Pressable } from '../../components/Pressable';
import { useTheme } from '../../theme/ThemeProvider';
import { typography } from '../../theme/tokens';

type Props = {
  /** For whom it is, in front of the label. */
  lead?: string;
  label: string;
  /** Says no more than the text around it. */
  quiet?: boolean;
  onPress: () => void;
  style?: StyleProp<ViewStyle>;
};

/** Another way than the one that the screen's button leads. */
export function SideLink({ lead, label, quiet, onPress, style }: Props) {
  const theme = useTheme();
  return (
    <Pressable
      onPress={onPress}
      style={({ pressed }) => [styles.link, pressed && styles.pressed, style]}
    >
      <Text style={[styles.text, { color: theme.textSecondary }]}>
        {lead}
        <Text style={[styles.label, !quiet && { color: theme.brand }]}>
          {label}
        </Text>
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  link: { minHeight: 44, alignSelf: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.6 },
  text: { fontSize: typography.sizeSm, lineHeight: 20, textAlign: 'center' },
  label: { fontWeight: '700' },
});
