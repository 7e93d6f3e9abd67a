import { useEffect, useState } from 'react';

import { untilChatStands } from '../../../services/chatOpening';

type Stop = () => void;

/** By then the messages are drawn and have moved into place. */
const OPENING_MS = 120;

/**
 * For what an open chat needs besides its messages: nothing of it may make them
 * come later. Returns what ends it, whether it has begun or not.
 */
export function afterOpening(start: () => Stop | void): Stop {
  let stop: Stop | void;
  let isLeft = false;
  const timer = setTimeout(() => {
    void untilChatStands().then(() => {
      if (!isLeft) stop = start();
    });
  }, OPENING_MS);
  return () => {
    isLeft = true;
    clearTimeout(timer);
    stop?.();
  };
}

export const atOnce: typeof afterOpening = (start) => {
  const stop = start();
  return () => stop?.();
};

export function useIsOpened(): boolean {
  const [isOpened, setIsOpened] = useState(false);
  useEffect(() => afterOpening(() => setIsOpened(true)), []);
  return isOpened;
}
