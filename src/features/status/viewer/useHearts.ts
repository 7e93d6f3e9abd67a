import { useEffect, useRef, useState } from 'react';

import type { Status } from '../status';
import { getStatusReactions, toggleStatusReaction } from '../statusAnswers';

/** Which of somebody's statuses have this user's heart. */
export function useHearts(statuses: Status[], mayAsk: boolean) {
  const [liked, setLiked] = useState<Record<string, boolean>>({});
  const last = useRef<Promise<unknown>>(Promise.resolve());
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
      // Two quick presses reach the server in their order.
      last.current = last.current.then(() =>
        toggleStatusReaction(id, wasLiked).then(set, () => set(wasLiked)),
      );
    },
  };
}
