import { useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';

import { Button } from '../../components/Button';
import { FormError } from '../../components/FormError';
import { useTranslation } from '../../i18n';
import { deskKeyboard } from '../../platform/deskKeyboard';
import { useAuthStore } from '../../services/authStore';
import { spacing } from '../../theme/tokens';
import { login } from './authService';
import { AuthScaffold } from './AuthScaffold';
import { BackToAccountLink } from './BackToAccountLink';
import { KnownUsernameField } from './KnownUsernameField';
import { LegalNote } from './LegalNote';
import { PasswordField } from './PasswordField';
import { SideLink } from './SideLink';
import { useAttempt } from './useAttempt';

/** For accounts from before there were codes. */
export function LegacyLoginScreen() {
  const { t } = useTranslation();
  const router = useRouter();
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');
  const [isShown, setIsShown] = useState(false);
  const passwordField = useRef<TextInput>(null);
  const { attempt, isBusy, error } = useAttempt();
  // The way on opens as soon as the account's data is ready.
  const isSignedIn = useAuthStore((state) => state.session !== null);

  const isReady = username.trim() !== '' && password !== '';
  function submit() {
    if (!isReady || isSignedIn) return;
    void attempt(
      () => login({ username: username.trim(), password }),
      t('people', 'serverUnreachable'),
    );
  }

  return (
    <AuthScaffold
      title={t('signIn', 'usernameTitle')}
      onBack={router.canGoBack() ? router.back : undefined}
    >
      <View style={styles.fields}>
        <KnownUsernameField
          testID="login-username"
          value={username}
          onChangeText={setUsername}
          autoFocus={deskKeyboard.isThere()}
          onSubmitEditing={() => passwordField.current?.focus()}
        />
        <PasswordField
          ref={passwordField}
          testID="login-password"
          label={t('signIn', 'password')}
          placeholder={t('signIn', 'passwordPlaceholder')}
          autoComplete="current-password"
          value={password}
          onChangeText={setPassword}
          isShown={isShown}
          onShownChange={setIsShown}
          returnKeyType="go"
          submitBehavior="submit"
          onSubmitEditing={submit}
        />
      </View>
      <SideLink
        label={t('signIn', 'forgot')}
        onPress={() => router.push('/recover')}
        style={styles.forgot}
      />
      <FormError keepsRoom text={error} />
      <Button
        testID="login-submit"
        label={t('signIn', 'signIn')}
        variant="gradient"
        size="lg"
        trailingArrow
        disabled={!isReady}
        isLoading={isBusy || isSignedIn}
        onPress={submit}
      />
      <LegalNote />
      <SideLink
        label={t('signIn', 'usePhone')}
        onPress={() => router.dismissTo('/login')}
        style={styles.usePhone}
      />
      <BackToAccountLink />
    </AuthScaffold>
  );
}

const styles = StyleSheet.create({
  fields: { marginTop: spacing.xl, gap: spacing.lg },
  forgot: { alignSelf: 'flex-end' },
  usePhone: { marginTop: spacing.sm },
});
