import type { Ref } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { LiveRegion } from '../../components/LiveRegion';
import { SettingsIntro } from '../../components/SettingsIntro';
import { useLater } from '../../components/useLater';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';
import type { Saving } from './usePrivacy';

type Props = { saving: Saving; ref: Ref<View> };

/** Says what the choices are worth, and how it goes with the last one. */
export function PrivacyNotice({ saving, ref }: Props) {
  const { t } = useTranslation();
  return (
    <View ref={ref}>
      {/* Keeps its room, so that nothing moves under a finger. */}
      <SettingsIntro
        icon="shield-checkmark-outline"
        text={t('privacyScreen', 'notice')}
      />
      {saving === 'saving' && <Busy />}
      <LiveRegion style={StyleSheet.absoluteFill}>
        {saving === 'failed' && <Failed />}
      </LiveRegion>
    </View>
  );
}

const WORTH_A_WORD_MS = 500;

function Busy() {
  const theme = useTheme();
  const { t } = useTranslation();
  if (!useLater(WORTH_A_WORD_MS)) return null;
  return (
    <View style={[styles.over, { backgroundColor: theme.background }]}>
      <View style={styles.icon}>
        <ActivityIndicator color={theme.brand} />
      </View>
      <Text style={[styles.text, { color: theme.textSecondary }]}>
        {t('privacyScreen', 'saving')}
      </Text>
    </View>
  );
}

function Failed() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View
      style={[
        styles.over,
        { backgroundColor: theme.surface, borderColor: theme.danger },
      ]}
    >
      <View style={styles.icon}>
        <Icon name="alert-circle-outline" size={24} color={theme.danger} />
      </View>
      <Text style={[styles.text, { color: theme.textPrimary }]}>
        {t('privacyScreen', 'saveFailed')}
      </Text>
    </View>
  );
}

const AROUND = spacing.sm;

const styles = StyleSheet.create({
  over: {
    position: 'absolute',
    top: -AROUND,
    bottom: -AROUND,
    start: -AROUND,
    end: -AROUND,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: AROUND - 1,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: radius.lg,
  },
  // As wide as the disc of the notice beneath.
  icon: { width: 44, alignItems: 'center' },
  text: { flex: 1, fontSize: typography.sizeSm, lineHeight: 20 },
});
