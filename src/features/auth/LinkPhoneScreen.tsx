import { StyleSheet } from 'react-native';

import { useBackButton } from '../../components/useBackButton';
import { useTranslation } from '../../i18n';
import { spacing } from '../../theme/tokens';
import { AuthScaffold } from './AuthScaffold';
import { PhoneCodeForm } from './PhoneCodeForm';
import { usePhoneLinkPromptStore } from './phoneLinkPrompt';
import { SideLink } from './SideLink';

/** For who signed in with a password. The route guard leads on from here. */
export function LinkPhoneScreen() {
  const { t } = useTranslation();
  const dismiss = usePhoneLinkPromptStore((state) => state.dismiss);
  // Behind it only the sign-in is left.
  useBackButton(dismiss);
  return (
    <AuthScaffold
      head="phone-portrait-outline"
      title={t('linkPhone', 'title')}
      subtitle={t('linkPhone', 'subtitle')}
    >
      <PhoneCodeForm
        purpose="link"
        testID="link"
        label={t('linkPhone', 'sendCode')}
        failed={t('linkPhone', 'sendFailed')}
      />
      <SideLink
        quiet
        label={t('linkPhone', 'notNow')}
        onPress={dismiss}
        style={styles.notNow}
      />
    </AuthScaffold>
  );
}

const styles = StyleSheet.create({ notNow: { marginTop: spacing.sm } });
