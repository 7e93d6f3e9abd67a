import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import {
  type CallReadiness,
  fixCallReadiness,
  getCallReadiness,
  isCallReady,
} from '../../calls/callReadiness';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useScreenVisible } from '../../components/useScreenVisible';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { tint } from '../../theme/themes';
import { radius, spacing, typography } from '../../theme/tokens';

/** Null until it was read. It is read again whenever the screen comes into sight. */
export function useCallReadiness() {
  const [readiness, setReadiness] = useState<CallReadiness | null>(null);
  const look = useCallback(
    () => void getCallReadiness().then(setReadiness),
    [],
  );
  const isVisible = useScreenVisible();
  useEffect(look, [isVisible, look]);
  return { readiness, look };
}

type Props = { readiness: CallReadiness; onFixed: () => void };

/** Says what keeps calls from ringing here, if anything does. */
export function CallReadinessBanner({ readiness, onFixed }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  if (isCallReady(readiness)) return null;
  const missing = [
    !readiness.notifications && t('call', 'notificationsOff'),
    !readiness.fullScreen && t('call', 'fullScreenOff'),
    !readiness.battery && t('call', 'batterySaving'),
  ].filter((item) => item !== false);
  return (
    <Pressable
      testID="call-readiness"
      onPress={() => void fixCallReadiness().then(onFixed)}
      style={({ pressed }) => [
        styles.card,
        { backgroundColor: tint(theme.warning, 0.12) },
        pressed && styles.pressed,
      ]}
    >
      <Icon name="notifications-off" size={22} color={theme.warning} />
      <View style={styles.texts}>
        <Text style={[styles.title, { color: theme.textPrimary }]}>
          {t('call', 'mayNotRing')}
        </Text>
        <Text style={[styles.missing, { color: theme.textSecondary }]}>
          {missing.join(' · ')}
        </Text>
      </View>
      <View style={[styles.pill, { backgroundColor: theme.warning }]}>
        <Text style={[styles.fix, { color: theme.textInverse }]}>
          {t('call', 'fix')}
        </Text>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radius.lg,
  },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: typography.sizeSm, fontWeight: '700' },
  missing: { fontSize: 13, lineHeight: 18 },
  pill: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: radius.pill,
  },
  fix: { fontSize: typography.sizeSm, fontWeight: '700' },
});
