import { callDevice } from '../../platform/callDevice';
import type { RingingAccount } from '../../platform/callDevice.types';
import {
  ACTIVE_SLOT,
  listAccounts,
  type SlotAccount,
  useAccountSlotsStore,
} from '../../services/accountSlots';
import { useChatLockStore } from '../../services/chatLock';
import { readLockedChats } from '../../services/lockedChats';
import { coalesced } from '../../utils/coalesced';

async function asRinging({
  slot,
  userId,
  displayName,
}: SlotAccount): Promise<RingingAccount> {
  if (slot === ACTIVE_SLOT) {
    const { loaded, locked } = useChatLockStore.getState();
    return { userId, label: '', hiddenChats: loaded ? [...locked] : null };
  }
  const locked = await readLockedChats(slot).catch(() => null);
  return { userId, label: displayName, hiddenChats: locked && [...locked] };
}

const tellPhone = coalesced(async () =>
  callDevice.setAccounts(await Promise.all(listAccounts().map(asRinging))),
);

let isFollowing = false;

/**
 * While the application is closed, the phone rings by itself, for those who are
 * signed in here. It goes on learning who that is when the last one has signed out.
 */
export function letPhoneRingAlone(): void {
  void tellPhone();
  if (isFollowing) return;
  isFollowing = true;
  useAccountSlotsStore.subscribe(() => void tellPhone());
  useChatLockStore.subscribe(({ locked }, before) => {
    if (locked !== before.locked) void tellPhone();
  });
}
