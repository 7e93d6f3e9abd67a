import { useShallow } from 'zustand/react/shallow';

import { useCallStore } from '../../../calls/callStore';
import { useAsItWas } from './useAsItWas';

type Call = ReturnType<typeof useCallStore.getState>;

/** What a call's screen draws of it. While it closes, that is how the call last was. */
export function useShownCall<Part>(select: (call: Call) => Part): Part {
  const hasEnded = useCallStore(({ status }) => status === 'idle');
  return useAsItWas(useCallStore(useShallow(select)), hasEnded);
}
