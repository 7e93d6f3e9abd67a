import { useEffect, useState } from 'react';

import type { StatusViewer } from '../status';
import { getStatusLikers, getStatusViewers } from '../statusAnswers';

type Seen = {
  id: string;
  /** Null until they are known. */
  viewers: StatusViewer[] | null;
  likers: ReadonlySet<string>;
};

const NOBODY: ReadonlySet<string> = new Set();

/** Who saw an own status, those first who gave it a heart. */
export function useViewers(id: string | null): Omit<Seen, 'id'> {
  const [seen, setSeen] = useState<Seen>();
  useEffect(() => {
    if (id === null) return;
    let isCurrent = true;
    const note = (found: Partial<Seen>) => {
      if (!isCurrent) return;
      setSeen((before) => ({
        ...(before?.id === id ? before : { id, viewers: null, likers: NOBODY }),
        ...found,
      }));
    };
    getStatusViewers(id).then(
      (viewers) => note({ viewers }),
      () => note({ viewers: [] }),
    );
    void getStatusLikers(id).then((likers) => note({ likers }));
    return () => {
      isCurrent = false;
    };
  }, [id]);

  if (!seen || seen.id !== id) return { viewers: null, likers: NOBODY };
  const { viewers, likers } = seen;
  const isLiker = ({ userId }: StatusViewer) => likers.has(userId);
  return {
    likers,
    viewers: viewers && [
      ...viewers.filter(isLiker),
      ...viewers.filter((viewer) => !isLiker(viewer)),
    ],
  };
}
