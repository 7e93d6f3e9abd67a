import { StyleSheet, Text, View } from 'react-native';

import type { GroupRole } from '../../database/records';
import { useTranslation } from '../../i18n';
import { tint } from '../../theme/themes';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing } from '../../theme/tokens';

/** Marks who runs a group. */
export function RolePill({ role }: { role: GroupRole }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const isOwner = role === 'owner';
  return (
    <View
      style={[
        styles.pill,
        { backgroundColor: isOwner ? theme.brand : tint(theme.brand, 0.12) },
      ]}
    >
      <Text
        style={[
          styles.label,
          { color: isOwner ? theme.textInverse : theme.brand },
        ]}
      >
        {t('groupInfo', role)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    paddingHorizontal: 10,
    paddingVertical: spacing.xxs + 1,
    borderRadius: radius.pill,
  },
  label: { fontSize: 12, lineHeight: 17, fontWeight: '700' },
});
