import { create } from 'zustand';

import { getSeenStatusIds } from '../../../database/dao/seenStatusesDao';
import { whenCalm } from '../../../services/chatOpening';
import { RealtimeManager } from '../../../services/RealtimeManager';
import { signedInUserId } from '../../../services/signedInUser';
import { onSignOut } from '../../../services/signOutHooks';
import { coalesced } from '../../../utils/coalesced';
import { restInFront } from '../../../utils/restInFront';
import { reuseItems } from '../../../utils/reuse';
import {
  isLive,
  liveAuthors,
  type ListedStatus,
  type StatusAuthor,
  withSeen,
} from '../status';
import {
  getFeedAhead,
  getMyStatuses,
  getStatusAuthors,
  warmStatuses,
} from '../statusFeed';
import { StatusService } from '../StatusService';

const LOOK_EVERY_MS = 60_000;
/** By then, no screen moves any more. */
const CALM_MS = 400;
/** By then, a start has asked for all that somebody waits for. */
const AT_REST_MS = 2_000;

export type StatusFeed = {
  /** The newest first. */
  mine: ListedStatus[];
  /** The author of the newest status first. */
  authors: StatusAuthor[];
  /** What was there once stays, whatever becomes of the next load. */
  state: 'loading' | 'failed' | 'known';
};

const UNKNOWN: StatusFeed = { mine: [], authors: [], state: 'loading' };

/** Outlives the screen: whoever comes back sees at once what was there. */
export const useStatusFeed = create<StatusFeed>()(() => UNKNOWN);

onSignOut(() => useStatusFeed.setState(UNKNOWN));

const idOf = ({ id }: ListedStatus) => id;
const authorOf = ({ authorId }: Pick<ListedStatus, 'authorId'>) => authorId;

function show(mine: ListedStatus[], authors: StatusAuthor[]): void {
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
  const { mine, authors } = useStatusFeed.getState();
  const unseen = authors.filter((author) => author.unseen > 0);
  await Promise.all(
    [mine.slice(0, 1), unseen].map((some) => warmStatuses(some.map(authorOf))),
  );
}

const isUnknown = () => useStatusFeed.getState().state === 'loading';

/** Never fails: whoever opens the tab asks as well then. */
async function loadAhead(): Promise<void> {
  await whenCalm();
  const userId = signedInUserId();
  if (userId === null || !isUnknown()) return;
  const feed = await getFeedAhead(userId).catch(() => null);
  if (!feed || !isUnknown() || signedInUserId() !== userId) return;
  show(feed.mine, feed.authors);
}

/**
 * Asks once after a start, so that whoever opens the tab finds its rows there. Only
 * when the server tells of changes: before, it may be out of reach. Returns what ends
 * the waiting.
 */
export function awaitStatusFeed(): () => void {
  if (!isUnknown()) return () => undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    clearTimeout(timer);
    unsubscribe();
  };
  function wait(): void {
    clearTimeout(timer);
    if (!RealtimeManager.isInboxActive()) return;
    timer = setTimeout(() => {
      stop();
      void loadAhead();
    }, AT_REST_MS);
  }
  const unsubscribe = StatusService.subscribe(wait);
  wait();
  return stop;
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
