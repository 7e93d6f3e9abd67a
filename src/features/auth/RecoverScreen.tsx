import { useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { StyleSheet, Text, type TextInput, View } from 'react-native';

import { Button } from '../../components/Button';
import { FormError } from '../../components/FormError';
import { FormField } from '../../components/FormField';
import { Icon } from '../../components/Icon';
import { useGoBack } from '../../components/useGoBack';
import { useTranslation } from '../../i18n';
import { deskKeyboard } from '../../platform/deskKeyboard';
import { haptics } from '../../platform/haptics';
import { AuthError } from '../../services/signInRules';
import { showToast } from '../../store/toasts';
import { useTheme } from '../../theme/ThemeProvider';
import { tint } from '../../theme/themes';
import { radius, spacing } from '../../theme/tokens';
import { AuthScaffold } from './AuthScaffold';
import { resetPasswordWithRecoveryKey } from './authService';
import { KnownUsernameField } from './KnownUsernameField';
import { PasswordField } from './PasswordField';
import { readRecoveryKey } from './recoveryKey';
import { useAttempt } from './useAttempt';

/** For who forgot the password and kept the recovery key. */
export function RecoverScreen() {
  const { t } = useTranslation();
  const router = useRouter();
  const goBack = useGoBack('/legacy-login');
  const [username, setUsername] = useState('');
  const [key, setKey] = useState('');
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [isShown, setIsShown] = useState(false);
  const keyField = useRef<TextInput>(null);
  const passwordField = useRef<TextInput>(null);
  const repeatedField = useRef<TextInput>(null);
  const { attempt, isBusy, error } = useAttempt();

  const isReady =
    username.trim() !== '' &&
    key.trim() !== '' &&
    password !== '' &&
    repeated !== '';

  async function reset() {
    if (password !== repeated) throw new AuthError(t('signIn', 'mismatch'));
    await resetPasswordWithRecoveryKey({
      username: username.trim(),
      recoveryKey: readRecoveryKey(key),
      newPassword: password,
    });
    haptics.notice('success');
    showToast(t('signIn', 'resetDone'));
    router.dismissTo('/login');
  }
  const submit = () => {
    if (isReady) void attempt(reset, t('signIn', 'resetFailed'));
  };

  return (
    <AuthScaffold
      head="key-outline"
      title={t('signIn', 'resetTitle')}
      subtitle={t('signIn', 'resetSubtitle')}
      onBack={goBack}
    >
      <View style={styles.fields}>
        <KeyNotice />
        <KnownUsernameField
          testID="recover-username"
          value={username}
          onChangeText={setUsername}
          autoFocus={deskKeyboard.isThere()}
          onSubmitEditing={() => keyField.current?.focus()}
        />
        <FormField
          ref={keyField}
          testID="recover-key"
          label={t('signIn', 'recoveryKey')}
          icon="key-outline"
          placeholder="OVU-XXXX-XXXX-XXXX"
          value={key}
          onChangeText={setKey}
          autoCapitalize="characters"
          autoCorrect={false}
          spellCheck={false}
          autoComplete="off"
          returnKeyType="next"
          submitBehavior="submit"
          onSubmitEditing={() => passwordField.current?.focus()}
        />
        <PasswordField
          ref={passwordField}
          testID="recover-password"
          label={t('signIn', 'newPassword')}
          placeholder={t('signIn', 'newPasswordPlaceholder')}
          autoComplete="new-password"
          value={password}
          onChangeText={setPassword}
          isShown={isShown}
          onShownChange={setIsShown}
          returnKeyType="next"
          submitBehavior="submit"
          onSubmitEditing={() => repeatedField.current?.focus()}
        />
        <PasswordField
          ref={repeatedField}
          testID="recover-confirm"
          label={t('signIn', 'confirmPassword')}
          placeholder={t('signIn', 'confirmPlaceholder')}
          autoComplete="new-password"
          value={repeated}
          onChangeText={setRepeated}
          isShown={isShown}
          returnKeyType="go"
          submitBehavior="submit"
          onSubmitEditing={submit}
        />
      </View>
      <FormError text={error} style={styles.error} />
      <Button
        testID="recover-submit"
        label={t('signIn', 'resetTitle')}
        variant="gradient"
        size="lg"
        trailingArrow
        disabled={!isReady}
        isLoading={isBusy}
        onPress={submit}
        style={styles.button}
      />
    </AuthScaffold>
  );
}

function KeyNotice() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View
      style={[styles.notice, { backgroundColor: tint(theme.warning, 0.12) }]}
    >
      <Icon name="key-outline" size={18} color={theme.warning} />
      <Text style={[styles.noticeText, { color: theme.textPrimary }]}>
        {/* The key that it shows stays on one line. */}
        {t('signIn', 'resetNotice').replaceAll('-', '-\u2060')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { marginTop: spacing.lg, gap: spacing.lg },
  notice: {
    flexDirection: 'row',
    gap: spacing.sm,
    padding: spacing.md,
    borderRadius: radius.md,
  },
  noticeText: { flex: 1, fontSize: 13, lineHeight: 19 },
  error: { marginTop: spacing.md },
  button: { marginTop: spacing.lg },
});
