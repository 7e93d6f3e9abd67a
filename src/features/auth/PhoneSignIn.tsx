import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { FormField } from '../../components/FormField';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { normalizePhone } from '../people/phoneNumbers';
import { sendPhoneCode, verifyPhoneCode } from './authService';

/** A number, then the code that was texted to it. */
export function PhoneSignIn() {
  const theme = useTheme();
  const { t } = useTranslation();
  const [number, setNumber] = useState('');
  const [phone, setPhone] = useState<string | null>(null);
  const [code, setCode] = useState('');
  const [error, setError] = useState<string>();
  const [isWorking, setIsWorking] = useState(false);

  async function attempt(step: () => Promise<void>, failure: string) {
    setIsWorking(true);
    setError(undefined);
    try {
      await step();
    } catch {
      setError(failure);
    } finally {
      setIsWorking(false);
    }
  }

  function send() {
    const digits = normalizePhone(number);
    if (!digits) return setError(t('login', 'invalidPhone'));
    void attempt(
      async () => {
        await sendPhoneCode(`+${digits}`);
        setPhone(`+${digits}`);
      },
      t('login', 'sendFailed'),
    );
  }

  const verify = (sentTo: string) =>
    void attempt(
      () => verifyPhoneCode(sentTo, code),
      t('verify', 'verifyFailed'),
    );

  return (
    <View style={[styles.screen, { backgroundColor: theme.background }]}>
      <View style={styles.form}>
        {phone === null ? (
          <>
            <FormField
              label={t('login', 'phoneLabel')}
              icon="call"
              keyboardType="phone-pad"
              value={number}
              onChangeText={setNumber}
              error={error}
            />
            <Button
              label={t('common', 'continue')}
              isLoading={isWorking}
              onPress={send}
            />
          </>
        ) : (
          <>
            <FormField
              label={t('verify', 'codeLabel')}
              icon="keypad"
              keyboardType="number-pad"
              value={code}
              onChangeText={setCode}
              error={error}
            />
            <Button
              label={t('verify', 'verify')}
              isLoading={isWorking}
              onPress={() => verify(phone)}
            />
          </>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, justifyContent: 'center', padding: spacing.xl },
  form: {
    gap: spacing.lg,
    width: '100%',
    maxWidth: 420,
    alignSelf: 'center',
  },
});
