import { Stack } from 'expo-router';
import { useEffect, useMemo } from 'react';

import { pushNavigationBarOverride } from '../../components/navigationBar';
import { useAppearanceStore } from '../../theme/appearanceStore';
import { applyAccent, lightTheme } from '../../theme/themes';
import { ThemeProvider } from '../../theme/ThemeProvider';

/** Light on every phone, in the colour that the person chose. */
export function AuthLayout() {
  const accentKey = useAppearanceStore((state) => state.accentKey);
  const theme = useMemo(
    () => applyAccent(lightTheme, accentKey, 'light'),
    [accentKey],
  );
  useEffect(() => pushNavigationBarOverride(true), []);
  return (
    <ThemeProvider value={theme}>
      <Stack
        screenOptions={{
          headerShown: false,
          contentStyle: { backgroundColor: theme.background },
        }}
      >
        <Stack.Screen name="login" />
        <Stack.Screen name="verify" />
        <Stack.Screen name="profile-setup" />
        <Stack.Screen name="restore-backup" />
        <Stack.Screen name="legacy-login" />
        <Stack.Screen name="recover" />
        <Stack.Screen name="link-phone" />
      </Stack>
    </ThemeProvider>
  );
}
