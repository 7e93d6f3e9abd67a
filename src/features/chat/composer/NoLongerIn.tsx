import { router } from 'expo-router';
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import type { Membership } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { useShareStore } from '../../../store/shareStore';
import { showToast } from '../../../store/toasts';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../../theme/tokens';
import { Raised } from '../lift/Raised';

type Props = {
  /** "gone": nothing of the chat is here any more. */
  how: Exclude<Membership, 'in'> | 'gone';
  /** Something was shared, and this chat chosen for it. */
  isGivenShare: boolean;
};

/** Stands where others write. */
export function NoLongerIn({ how, isGivenShare }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const notice =
    how === 'gone'
      ? t('refusal', 'notInChat')
      : t('bubble', how === 'left' ? 'youLeft' : 'youRemoved');
  // The person chooses another.
  useEffect(() => {
    if (!isGivenShare) return;
    router.setParams({ shared: undefined });
    const { take, receive } = useShareStore.getState();
    const content = take();
    if (!content) return;
    receive(content);
    showToast(notice, 'error');
  }, [isGivenShare, notice]);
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
          {notice}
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
