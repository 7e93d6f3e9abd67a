import type { SlotAccount } from '../../services/accountSlots';

/** For whom a push is: `unknown` has no account on this phone. */
export type PushAccount =
  | { kind: 'active' }
  | { kind: 'other'; account: SlotAccount }
  | { kind: 'unknown' };

export const accountForPush = async (_push: unknown): Promise<PushAccount> => ({
  kind: 'active',
});

/** Never fails. */
export async function handlePushForOtherAccount(
  _push: unknown,
  _account: SlotAccount,
): Promise<void> {}
