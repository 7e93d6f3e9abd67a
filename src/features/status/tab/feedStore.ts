import { create } from 'zustand';

import { getSeenStatusIds } from '../../../database/dao/seenStatusesDao';
import { signedInUserId } from '../../../services/signedInUser';
import { onSignOut } from '../../../services/signOutHooks';
import { coalesced } from '../../../utils/coalesced';
import { restInFront } from '../../../utils/restInFront';
import { reuseItems } from '../../../utils/reuse';
import {
  isLive,
  liveAuthors,
  type Status,
  type StatusAuthor,
  withSeen,
} from '../status';
import { getMyStatuses, getStatusAuthors, warmStatuses } from '../statusFeed';
import { StatusService } from '../StatusService';

const LOOK_EVERY_MS = 60_000;
/** By then, no screen moves any more. */
const CALM_MS = 400;

export type StatusFeed = {
  /** The newest first. */
  mine: Status[];
  /** The author of the newest status first. */
  authors: StatusAuthor[];
  /** What was there once stays, whatever becomes of the next load. */
  state: 'loading' | 'failed' | 'known';
};

const UNKNOWN: StatusFeed = { mine: [], authors: [], state: 'loading' };

/** Outlives the screen: whoever comes back sees at once what was there. */
export const useStatusFeed = create<StatusFeed>()(() => UNKNOWN);

onSignOut(() => useStatusFeed.setState(UNKNOWN));

const idOf = ({ id }: Status) => id;
const authorOf = ({ authorId }: StatusAuthor) => authorId;

function show(mine: Status[], authors: StatusAuthor[]): void {
  const shown = useStatusFeed.getState();
  useStatusFeed.setState({
    mine: reuseItems(shown.mine, mine, idOf),
    authors: reuseItems(shown.authors, authors, authorOf),
    state: 'known',
  });
}

/** One at a time, so that no older answer comes after a newer one. Never fails. */
export const loadStatusFeed = coalesced(async () => {
  const userId = signedInUserId();
  if (userId === null) return;
  if (useStatusFeed.getState().state === 'failed')
    useStatusFeed.setState({ state: 'loading' });
  try {
    const [mine, authors] = await Promise.all([
      getMyStatuses(userId),
      getStatusAuthors(userId),
    ]);
    if (signedInUserId() !== userId) return;
    show(mine, authors);
    void warmOnceCalm();
  } catch (error) {
    console.warn('[Updates] Load failed:', error);
    if (useStatusFeed.getState().state === 'loading')
      useStatusFeed.setState({ state: 'failed' });
  }
});

async function warmOnceCalm(): Promise<void> {
  await restInFront(CALM_MS);
  const { authors } = useStatusFeed.getState();
  await warmStatuses(authors.filter(({ unseen }) => unseen > 0).map(authorOf));
}

/** What was watched meanwhile moves at once, whenever the server answers. */
async function countSeen(): Promise<void> {
  const { authors } = useStatusFeed.getState();
  if (authors.length === 0) return;
  const seen = await getSeenStatusIds(
    authors.flatMap(({ statuses }) => statuses.map(({ id }) => id)),
  );
  const shown = useStatusFeed.getState();
  if (shown.authors !== authors) return;
  const counted = authors.map(({ avatarUrl, statuses }) => ({
    avatarUrl,
    statuses: withSeen(statuses, seen),
  }));
  show(shown.mine, liveAuthors(counted));
}

/** Also without a network, nothing stays longer than its day. */
function dropOver(): void {
  const { mine, authors, state } = useStatusFeed.getState();
  if (state !== 'known') return;
  show(
    mine.filter((status) => isLive(status)),
    liveAuthors(authors),
  );
}

/** While somebody looks at it. Returns what ends it. */
export function followStatusFeed(): () => void {
  const unsubscribe = StatusService.subscribe(() => void loadStatusFeed());
  dropOver();
  countSeen().catch(() => undefined); // The load counts them, too.
  const looking = setInterval(dropOver, LOOK_EVERY_MS);
  void loadStatusFeed();
  return () => {
    unsubscribe();
    clearInterval(looking);
  };
}
