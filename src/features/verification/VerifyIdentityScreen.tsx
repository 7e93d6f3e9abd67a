import { StyleSheet, Text, View } from 'react-native';

import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { LiveRegion } from '../../components/LiveRegion';
import { LoadFailed } from '../../components/LoadFailed';
import { Screen } from '../../components/Screen';
import { Waiting } from '../../components/Waiting';
import { useTranslation } from '../../i18n';
import { inReadersWords } from '../../services/serverWords';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { tint } from '../../theme/themes';
import { radius, spacing, typeStyles, typography } from '../../theme/tokens';
import type { MyVerification } from './identityVerification';
import { RequestForm } from './RequestForm';
import { useMyVerification } from './useMyVerification';

/** Where somebody asks for the badge, and reads what became of it. */
export function VerifyIdentityScreen() {
  const { t } = useTranslation();
  const { request, hasFailed, load, noteSent } = useMyVerification();

  if (request === undefined)
    return (
      <Screen>
        {hasFailed ? (
          <LoadFailed
            title={t('verifyScreen', 'loadFailed')}
            message={t('people', 'serverUnreachable')}
            onRetry={() => void load()}
          />
        ) : (
          <Waiting />
        )}
      </Screen>
    );

  const isOpen =
    request?.status === 'pending' || request?.status === 'approved';
  return (
    <Screen scrollable horizontalPadding contentContainerStyle={styles.content}>
      <Invitation />
      {request && <Standing request={request} />}
      {!isOpen && <RequestForm onSent={noteSent} />}
    </Screen>
  );
}

function Invitation() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View style={[styles.hero, { backgroundColor: tint(theme.brand, 0.08) }]}>
      <View style={[styles.seal, { backgroundColor: tint(theme.brand, 0.12) }]}>
        <Icon name="shield-checkmark" size={34} color={theme.brand} />
      </View>
      <Text
        role="heading"
        style={[
          typeStyles.contentHeading,
          styles.centred,
          { color: theme.textPrimary, fontSize: typography.sizeLg },
        ]}
      >
        {t('verifyScreen', 'heroTitle')}
      </Text>
      <Text
        style={[styles.text, styles.centred, { color: theme.textSecondary }]}
      >
        {t('verifyScreen', 'heroBody')}
      </Text>
    </View>
  );
}

const AMBER = '#F4A000';

type Look = { icon: IconName; color: string; title: string; text: string };

function useLook({ status, rejectReason }: MyVerification): Look {
  const theme = useTheme();
  const { t } = useTranslation();
  switch (status) {
    case 'approved':
      return {
        icon: 'checkmark-circle',
        color: theme.success,
        title: t('verifyScreen', 'verified'),
        text: t('verifyScreen', 'confirmed'),
      };
    case 'pending':
      return {
        icon: 'time',
        color: AMBER,
        title: t('verifyScreen', 'reviewing'),
        text: t('verifyScreen', 'within2Days'),
      };
    default:
      return {
        icon: 'close-circle',
        color: theme.danger,
        title: t('verifyScreen', 'notAccepted'),
        text: rejectReason
          ? inReadersWords(rejectReason)
          : t('verifyScreen', 'notAcceptedBody'),
      };
  }
}

function Standing({ request }: { request: MyVerification }) {
  const theme = useTheme();
  const { icon, color, title, text } = useLook(request);
  return (
    <Card style={styles.standing}>
      <View style={[styles.disc, { backgroundColor: tint(color, 0.12) }]}>
        <Icon name={icon} size={26} color={color} />
      </View>
      <LiveRegion style={styles.words}>
        <Text
          testID="verify-standing"
          style={[typeStyles.contentHeading, { color: theme.textPrimary }]}
        >
          {title}
        </Text>
        <Text style={[styles.text, { color: theme.textSecondary }]}>
          {text}
        </Text>
      </LiveRegion>
    </Card>
  );
}

const styles = StyleSheet.create({
  content: { gap: spacing.lg, paddingTop: spacing.lg },
  hero: {
    alignItems: 'center',
    gap: spacing.sm,
    padding: spacing.xl,
    borderRadius: radius.lg,
  },
  seal: {
    width: 68,
    height: 68,
    borderRadius: 34,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: spacing.xs,
  },
  centred: { textAlign: 'center' },
  text: { fontSize: typography.sizeSm, lineHeight: 20 },
  standing: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.lg,
  },
  disc: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
  words: { flex: 1, gap: spacing.xxs },
});
