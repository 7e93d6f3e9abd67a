import { useMemo } from 'react';
import { useColorScheme } from 'react-native';

import { useAppearanceStore } from '../theme/appearanceStore';
import { applyAccent, darkTheme, lightTheme } from '../theme/themes';

/** What the person chose, or what the phone is set to. */
export function useCurrentTheme() {
  const device = useColorScheme();
  const { appearance, accentKey } = useAppearanceStore();
  const chosen = appearance === 'system' ? device : appearance;
  const scheme = chosen === 'dark' ? 'dark' : 'light';
  const theme = useMemo(
    () =>
      applyAccent(
        scheme === 'dark' ? darkTheme : lightTheme,
        accentKey,
        scheme,
      ),
    [scheme, accentKey],
  );
  return { theme, scheme } as const;
}
