import { RealtimeManager } from '../../services/RealtimeManager';
import {
  onStatusesChanged,
  statusesChanged,
} from '../../services/statusChanges';
import { useKnownBlocks } from '../people/blockService';

/** Many may share at once; the list is loaded once for all of them. */
const TELL_AFTER_MS = 300;

const listeners = new Set<() => void>();

let telling: ReturnType<typeof setTimeout> | undefined;

onStatusesChanged(() => {
  telling ??= setTimeout(() => {
    telling = undefined;
    for (const listener of [...listeners]) listener();
  }, TELL_AFTER_MS);
});

/** Hears when statuses have changed. */
export const StatusService = {
  /** While somebody is signed in. Returns what stops it. */
  init(): () => void {
    const stops = [
      RealtimeManager.subscribeToInboxEvent('status_ping', statusesChanged),
      // What was said before is not said again.
      RealtimeManager.onJoined(statusesChanged),
      useKnownBlocks.subscribe((now, before) => {
        const isNews = (id: string) => Boolean(now[id]) !== Boolean(before[id]);
        if (Object.keys(now).some(isNews)) statusesChanged();
      }),
    ];
    statusesChanged();
    return () => stops.forEach((stop) => stop());
  },
  /** Runs when what is known of statuses may be out of date. */
  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};
