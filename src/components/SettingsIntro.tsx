import { StyleSheet, Text, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { tint } from '../theme/themes';
import { spacing, typography } from '../theme/tokens';
import { Icon } from './Icon';

/** Says at the top of a settings screen what it is for. */
export function SettingsIntro(props: { icon: IconName; text: string }) {
  const theme = useTheme();
  return (
    <View style={styles.row}>
      <View style={[styles.disc, { backgroundColor: tint(theme.brand, 0.1) }]}>
        <Icon name={props.icon} size={22} color={theme.brand} />
      </View>
      <Text
        style={[
          styles.text,
          { color: theme.textSecondary, fontSize: typography.sizeSm },
        ]}
      >
        {props.text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  disc: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: { flex: 1, lineHeight: 20 },
});
