import { useEffect, useRef } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { noteChatStands } from '../../../services/chatOpening';
import { perfMark, perfTakeElapsed } from '../../../services/perfLog';
import { reportSlow } from '../../../services/slowReports';

const SLOW_MS = 1_200;
/** Nobody waited: the chat was opened some other way, long after a tap. */
const FORGOTTEN_MS = 20_000;

/** Notes how long a tap took to bring messages. Returns what to call with them. */
export function useOpeningTime(): (messages: number) => void {
  const isNoted = useRef(false);
  useEffect(() => perfMark('chat', 'mounted'), []);
  return useStableCallback((messages) => {
    if (messages === 0) return;
    noteChatStands();
    if (isNoted.current) return;
    isNoted.current = true;
    perfMark('chat', 'messages-on-screen', messages);
    const elapsed = perfTakeElapsed('chat');
    if (elapsed !== null && elapsed < FORGOTTEN_MS)
      reportSlow('chat open', elapsed, SLOW_MS, `${messages} messages`);
  });
}
