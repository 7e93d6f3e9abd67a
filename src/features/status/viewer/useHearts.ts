import { useEffect, useRef, useState } from 'react';

import type { Status } from '../status';
import { getStatusReactions, toggleStatusReaction } from '../statusAnswers';

/** Which of somebody's statuses have this user's heart. */
export function useHearts(statuses: Status[], mayAsk: boolean) {
  const [liked, setLiked] = useState<Record<string, boolean>>({});
  const last = useRef<Promise<unknown>>(Promise.resolve());
  /** How many presses the server hasn't answered yet, and what it knew before them. */
  const open = useRef(new Map<string, { presses: number; known: boolean }>());
  const ids = statuses.map(({ id }) => id).join();
  useEffect(() => {
    if (!mayAsk || ids === '') return;
    void getStatusReactions(ids.split(',')).then((hearts) => {
      const mine = [...hearts].map(([id, heart]) => [id, heart.mine]);
      // What was pressed since is newer than the answer.
      setLiked((before) => ({ ...Object.fromEntries(mine), ...before }));
    });
  }, [ids, mayAsk]);

  return {
    liked,
    toggle(id: string): void {
      const wasLiked = liked[id] ?? false;
      const set = (isLiked: boolean) =>
        setLiked((before) => ({ ...before, [id]: isLiked }));
      set(!wasLiked);
      const asked = open.current.get(id) ?? { presses: 0, known: wasLiked };
      open.current.set(id, asked);
      asked.presses += 1;
      // Two quick presses reach the server in their order.
      last.current = last.current.then(async () => {
        try {
          asked.known = await toggleStatusReaction(id, wasLiked);
        } catch {
          // The heart goes back to what the server has.
        }
        asked.presses -= 1;
        if (asked.presses > 0) return;
        open.current.delete(id);
        set(asked.known);
      });
    },
  };
}
