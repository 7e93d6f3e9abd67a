import { AppState } from 'react-native';

import type {
  AppState as AppStateInterface,
  AppVisibility,
} from './appState.types';

const visibility = (state: string | null): AppVisibility =>
  state === 'background' || state === 'inactive' ? state : 'active';

/** React Native's own state; in a browser it follows the tab's visibility. */
export const appState: AppStateInterface = {
  current: () => visibility(AppState.currentState),
  onChange(listener) {
    const subscription = AppState.addEventListener('change', (state) =>
      listener(visibility(state)),
    );
    return () => subscription.remove();
  },
};
