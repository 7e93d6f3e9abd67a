import { appState } from './appState.node';
import type { PhoneSound } from './phoneSound.types';

export const phoneSound: PhoneSound = {
  onMustStop: (listener) =>
    appState.onChange((visibility) => {
      if (visibility !== 'active') listener();
    }),
  quietOthers: () => () => undefined,
};
