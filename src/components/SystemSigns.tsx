import { StatusBar } from 'expo-status-bar';
import { useEffect } from 'react';

import { isDarkTheme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { pushNavigationBarOverride } from './navigationBar';

/**
 * For what covers the whole page: the phone's clock and buttons stand out from it, and
 * not from what lies below.
 */
export function SystemSigns({ overDark }: { overDark?: boolean }) {
  const theme = useTheme();
  const areLight = overDark ?? isDarkTheme(theme);
  useEffect(() => pushNavigationBarOverride(!areLight), [areLight]);
  return <StatusBar style={areLight ? 'light' : 'dark'} />;
}
