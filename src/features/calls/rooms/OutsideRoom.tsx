import { StatusBar } from 'expo-status-bar';
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Button } from '../../../components/Button';
import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { sayAloud } from '../../../platform/sayAloud';
import { darkTheme } from '../../../theme/themes';
import { ThemeProvider, useTheme } from '../../../theme/ThemeProvider';
import { typography } from '../../../theme/tokens';
import { leaveCallScreen } from '../callScreens';
import { CallBackdrop } from '../kit/CallBackdrop';
import { onCall } from '../kit/callColors';

type Props = {
  message: string;
  /** Missing where there is no way in. */
  onJoin?: () => void;
};

/** Why the person isn't in the call, or not yet. */
export function OutsideRoom({ message, onJoin }: Props) {
  const { t } = useTranslation();
  const theme = useTheme();
  useEffect(() => sayAloud(message), [message]);
  return (
    <View style={styles.screen}>
      <StatusBar style="light" />
      <CallBackdrop variant="dark" />
      <View style={styles.disc}>
        <Icon name="call-outline" size={36} color={onCall.text} />
      </View>
      <Text style={styles.message}>{message}</Text>
      {onJoin && <Button label={t('sheets', 'join')} onPress={onJoin} />}
      <ThemeProvider value={onJoin ? darkTheme : theme}>
        <Button
          label={t('callSheet', 'close')}
          variant={onJoin && 'ghost'}
          onPress={leaveCallScreen}
        />
      </ThemeProvider>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 24,
    padding: 32,
    backgroundColor: '#080A22',
  },
  disc: {
    width: 84,
    height: 84,
    borderRadius: 42,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: onCall.glass,
  },
  message: {
    maxWidth: 320,
    color: onCall.text,
    fontSize: typography.sizeMd,
    fontWeight: '600',
    lineHeight: 24,
    textAlign: 'center',
  },
});
