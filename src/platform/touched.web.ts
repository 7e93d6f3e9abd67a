import { useSyncExternalStore } from 'react';

import { isReloadedNow } from './reloadNote.web';

const isReloaded = isReloadedNow();
const TOUCHES = ['keydown', 'pointerdown', 'pointerup'];

const wasTouched = () => isReloaded || navigator.userActivation.hasBeenActive;

function follow(listener: () => void): () => void {
  for (const touch of TOUCHES) window.addEventListener(touch, listener, true);
  return () => {
    for (const touch of TOUCHES)
      window.removeEventListener(touch, listener, true);
  };
}

/**
 * False while nobody has touched this page: any other may have opened it, and its
 * maker must not learn who came.
 */
export const useIsTouched = (): boolean =>
  useSyncExternalStore(follow, wasTouched);
