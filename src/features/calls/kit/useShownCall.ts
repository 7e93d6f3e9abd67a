import { useState } from 'react';
import { useShallow } from 'zustand/react/shallow';

import { useCallStore } from '../../../calls/callStore';

type Call = ReturnType<typeof useCallStore.getState>;

/**
 * What a call's screen draws of it. While it closes, that is how the call last
 * was: nobody's name and no button changes on the way out.
 */
export function useShownCall<Part>(select: (call: Call) => Part): Part {
  const hasEnded = useCallStore(({ status }) => status === 'idle');
  const present = useCallStore(useShallow(select));
  const [shown, setShown] = useState(present);
  if (hasEnded) return shown;
  if (shown !== present) setShown(present);
  return present;
}
