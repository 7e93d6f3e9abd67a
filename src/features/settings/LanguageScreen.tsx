import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { AnimatedPressable } from '../../components/AnimatedPressable';
import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { LiveRegion } from '../../components/LiveRegion';
import { Screen, ScreenTitle } from '../../components/Screen';
import { SettingsIntro } from '../../components/SettingsIntro';
import {
  followDeviceLanguage,
  getLanguage,
  isFollowingDeviceLanguage,
  setLanguage,
  useTranslation,
} from '../../i18n';
import type { PlainKey } from '../../i18n/types';
import { haptics } from '../../platform/haptics';
import { inACall } from '../../services/callActivity';
import { restartApp } from '../../services/restartApp';
import { showToast } from '../../store/toasts';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typography } from '../../theme/tokens';

/** Time to read, in the new language, why the screen goes away. */
const RESTART_AFTER_MS = 450;
const GIVE_UP_AFTER_MS = 6_000;

type Choice = 'system' | 'en' | 'ar';

const LABELS: Record<Choice, PlainKey<'language'>> = {
  system: 'system',
  en: 'english',
  ar: 'arabic',
};
const CHOICES = Object.keys(LABELS) as Choice[];

export function LanguageScreen() {
  const theme = useTheme();
  const { t } = useTranslation();
  const { chosen, restart, choose } = useLanguageChoice();
  return (
    <Screen scrollable horizontalPadding contentContainerStyle={styles.content}>
      <ScreenTitle title={t('language', 'label')} shadow={false} />
      <SettingsIntro
        icon="language-outline"
        text={t('language', 'description')}
      />
      <Card>
        <View role="radiogroup">
          {CHOICES.map((choice, index) => (
            <AnimatedPressable
              key={choice}
              testID={`language-${choice}`}
              role="radio"
              aria-checked={choice === chosen}
              aria-label={t('language', LABELS[choice])}
              onPress={() => void choose(choice)}
              style={[
                styles.row,
                index > 0 && {
                  borderTopWidth: StyleSheet.hairlineWidth,
                  borderTopColor: theme.divider,
                },
              ]}
            >
              <View style={styles.label}>
                <Text
                  style={[
                    styles.name,
                    { color: theme.textPrimary, fontSize: typography.sizeMd },
                  ]}
                >
                  {t('language', LABELS[choice])}
                </Text>
              </View>
              {choice === chosen && (
                <Icon name="checkmark" size={22} color={theme.brand} />
              )}
            </AnimatedPressable>
          ))}
        </View>
      </Card>
      <LiveRegion style={styles.notice}>
        {restart !== 'none' && (
          <>
            {restart === 'under way' ? (
              <ActivityIndicator size="small" color={theme.brand} />
            ) : (
              <Icon name="information-circle" size={20} color={theme.brand} />
            )}
            <Text
              style={[
                styles.noticeText,
                { color: theme.textSecondary, fontSize: typography.sizeSm },
              ]}
            >
              {t(
                'language',
                restart === 'under way' ? 'restarting' : 'restartNeeded',
              )}
            </Text>
          </>
        )}
      </LiveRegion>
    </Screen>
  );
}

/** A language that runs the other way needs the application started anew. */
function useLanguageChoice() {
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<Choice>(() =>
    isFollowingDeviceLanguage() ? 'system' : getLanguage(),
  );
  const [restart, setRestart] = useState<'none' | 'under way' | 'needed'>(
    'none',
  );
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  const clearTimers = () => timers.current.forEach(clearTimeout);
  useEffect(() => clearTimers, []);

  async function choose(choice: Choice) {
    if (choice === chosen || restart === 'under way') return;
    haptics.selection();
    setChosen(choice);
    const change = await (
      choice === 'system' ? followDeviceLanguage() : setLanguage(choice)
    ).catch(() => null);
    if (!change) {
      // A browser has to fetch the texts.
      setChosen(chosen);
      return showToast(t('common', 'error'), 'error');
    }
    if (!change.requiresRestart) return;
    if (inACall()) return setRestart('needed');
    setRestart('under way');
    clearTimers();
    timers.current = [
      setTimeout(
        () => void restartApp().catch(() => undefined),
        RESTART_AFTER_MS,
      ),
      setTimeout(() => setRestart('needed'), GIVE_UP_AFTER_MS),
    ];
  }

  return { chosen, restart, choose };
}

const styles = StyleSheet.create({
  content: { gap: spacing.lg, paddingTop: spacing.lg },
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  // Each name keeps the layout's side, whichever way it is written.
  label: { flex: 1, alignItems: 'flex-start' },
  name: { fontWeight: '500' },
  notice: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
  },
  noticeText: { flexShrink: 1, lineHeight: 20 },
});
