import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback } from 'react';

import { systemNavigationBar } from '../platform/navigationBar';

// The system's buttons at the bottom must stand out from what is drawn under
// them: the theme decides, unless a screen in front has colours of its own.
type Override = { darkButtons: boolean };

let base = true;
let overrides: readonly Override[] = [];

const apply = () =>
  systemNavigationBar.setDarkButtons(overrides.at(-1)?.darkButtons ?? base);

export function setBaseNavigationBar(darkButtons: boolean): void {
  base = darkButtons;
  apply();
}

/** Returns what takes exactly this override away again. */
export function pushNavigationBarOverride(darkButtons: boolean): () => void {
  const override = { darkButtons };
  overrides = [...overrides, override];
  apply();
  return () => {
    overrides = overrides.filter((other) => other !== override);
    apply();
  };
}

/** Holds while the screen that calls it is in front. */
export function useNavigationBarOverride(darkButtons: boolean): void {
  useFocusEffect(
    useCallback(() => pushNavigationBarOverride(darkButtons), [darkButtons]),
  );
}
