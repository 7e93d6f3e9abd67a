import { StyleSheet, Text, View } from 'react-native';

import type { Membership } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../../theme/tokens';
import { Raised } from '../lift/Raised';

type Props = { how: Exclude<Membership, 'in'> };

/** Stands where others write. */
export function NoLongerIn({ how }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <Raised
      style={[
        styles.area,
        { borderTopColor: theme.border, backgroundColor: theme.background },
      ]}
    >
      <View style={[styles.notice, { backgroundColor: theme.surfaceRaised }]}>
        <Text
          style={{ color: theme.textSecondary, fontSize: typography.sizeMd }}
        >
          {t('bubble', how === 'left' ? 'youLeft' : 'youRemoved')}
        </Text>
      </View>
    </Raised>
  );
}

const styles = StyleSheet.create({
  // As high as the field, which may come back.
  area: {
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.sm,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  notice: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: layout.touchTarget,
    paddingHorizontal: spacing.lg,
    borderRadius: layout.touchTarget / 2,
  },
});
