import { appState } from '../platform/appState';

/**
 * A pause that costs nobody anything while the application is in front. Behind it
 * there is none: the system stops timers there, and may end the application.
 */
export const restInFront = (ms: number): Promise<void> =>
  new Promise((resolve) => {
    if (appState.current() !== 'active') return resolve();
    const end = () => {
      clearTimeout(timer);
      stop();
      resolve();
    };
    const timer = setTimeout(end, ms);
    const stop = appState.onChange(end);
  });
