import { digest } from '../../../platform/digest';
import { beforeRestart } from '../../../services/restartApp';
import { requireUserId } from '../../../services/signedInUser';
import { onSignOut } from '../../../services/signOutHooks';
import { forgetStatus, letGoOfStatus, noteStatus } from './notedStatuses';
import { settleStatuses } from './settleStatuses';
import { discardPrepared, removeStored, type StatusFile } from './statusFile';

/** What lies in one composer: shared again, it changes the status that it became. */
export type StatusDraft = { readonly id: string };

/** What has come of a draft so far. */
export type Sharing = {
  readonly userId: string;
  readonly id: string;
  /** Aborted when nobody wants it any more. */
  readonly end: AbortController;
  /** The server may have stored it, whatever was heard of that. */
  mayBeThere: boolean;
  /** The server passes over those that it gets after a later one. */
  attempts: number;
  file: StatusFile | null;
};

const sharings = new Map<string, Sharing>();

export const newStatusDraft = (): StatusDraft => ({ id: digest.randomUUID() });

export function sharingOf({ id }: StatusDraft): Sharing {
  const userId = requireUserId();
  const sharing = sharings.get(id) ?? {
    userId,
    id,
    end: new AbortController(),
    mayBeThere: false,
    attempts: 0,
    file: null,
  };
  sharings.set(id, sharing);
  return sharing;
}

/** Its files on this phone go; what is noted of it stays. */
function stop(sharing: Sharing): void {
  sharings.delete(sharing.id);
  sharing.end.abort();
  void discardPrepared(sharing.file);
}

/** It stands there as it was meant. */
export function finishSharing(sharing: Sharing): void {
  stop(sharing);
  forgetStatus(sharing.userId, sharing.id);
}

/** Its composer closes unshared: what it is sharing stops, and appears nowhere. */
export function dropStatusDraft({ id }: StatusDraft): void {
  const sharing = sharings.get(id);
  if (!sharing) return;
  stop(sharing);
  if (!sharing.mayBeThere) {
    void removeStored(sharing.file);
    return forgetStatus(sharing.userId, id);
  }
  noteStatus(sharing.userId, id, 'unwanted');
  letGoOfStatus(id);
  void settleStatuses();
}

// The account's next start sees to what was noted.
const stopAll = () => [...sharings.values()].forEach(stop);
onSignOut(stopAll);
beforeRestart(async () => {
  stopAll();
  await settleStatuses();
});
