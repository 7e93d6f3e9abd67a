import { useRef, useState } from 'react';
import { StyleSheet, Text, type TextInput } from 'react-native';

import { Button } from '../../components/Button';
import { Card } from '../../components/Card';
import { FormError } from '../../components/FormError';
import { LiveRegion } from '../../components/LiveRegion';
import { useTranslation } from '../../i18n';
import { AuthError } from '../../services/signInRules';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typeStyles, typography } from '../../theme/tokens';
import { changePassword } from '../auth/authService';
import { PasswordField } from '../auth/PasswordField';
import { useAttempt } from '../auth/useAttempt';

const EMPTY = { current: '', next: '', repeated: '' };

export function ChangePassword() {
  const theme = useTheme();
  const { t } = useTranslation();
  const [passwords, setPasswords] = useState(EMPTY);
  const [isChanged, setIsChanged] = useState(false);
  const nextField = useRef<TextInput>(null);
  const repeatedField = useRef<TextInput>(null);
  const { attempt, isBusy, error } = useAttempt();

  const { current, next, repeated } = passwords;
  const isReady = current !== '' && next !== '' && repeated !== '';

  async function change() {
    if (next !== repeated)
      throw new AuthError(t('accountScreen', 'passwordsDiffer'));
    await changePassword(current, next);
    setPasswords(EMPTY);
    setIsChanged(true);
  }
  function submit() {
    if (!isReady) return;
    setIsChanged(false);
    void attempt(change, t('accountScreen', 'passwordFailed'));
  }
  const field = (name: keyof typeof EMPTY) => ({
    testID: `password-${name}`,
    value: passwords[name],
    onChangeText: (text: string) =>
      setPasswords((typed) => ({ ...typed, [name]: text })),
    submitBehavior: 'submit' as const,
  });

  return (
    <Card style={styles.card}>
      <Text
        role="heading"
        style={[typeStyles.contentHeading, { color: theme.textPrimary }]}
      >
        {t('accountScreen', 'changePassword')}
      </Text>
      <PasswordField
        {...field('current')}
        label={t('accountScreen', 'currentPassword')}
        autoComplete="current-password"
        returnKeyType="next"
        onSubmitEditing={() => nextField.current?.focus()}
      />
      <PasswordField
        {...field('next')}
        ref={nextField}
        label={t('accountScreen', 'newPassword')}
        autoComplete="new-password"
        returnKeyType="next"
        onSubmitEditing={() => repeatedField.current?.focus()}
      />
      <PasswordField
        {...field('repeated')}
        ref={repeatedField}
        label={t('accountScreen', 'confirmPassword')}
        autoComplete="new-password"
        returnKeyType="go"
        onSubmitEditing={submit}
      />
      <FormError text={error} />
      <LiveRegion>
        {isChanged && (
          <Text style={[styles.changed, { color: theme.success }]}>
            {t('accountScreen', 'passwordChanged')}
          </Text>
        )}
      </LiveRegion>
      <Button
        testID="password-change"
        label={t('accountScreen', 'changePassword')}
        disabled={!isReady}
        isLoading={isBusy}
        onPress={submit}
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { padding: spacing.lg, gap: spacing.md },
  changed: {
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
});
