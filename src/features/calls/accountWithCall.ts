import { otherAccounts, type SlotAccount } from '../../services/accountSlots';
import { hasRowFor } from '../../services/otherAccountSignIn';
import { serverNow } from '../../services/serverClock';
import type { NamedCall } from './namedCall';

/** The other account of this phone that is being called, if one is. */
export async function findAccountWithCall({
  conversationId,
  invitationId,
}: NamedCall): Promise<SlotAccount | null> {
  const isCalled = (account: SlotAccount) =>
    hasRowFor(account, 'call_invitations', {
      callee_id: `eq.${account.userId}`,
      conversation_id: `eq.${conversationId}`,
      expires_at: `gt.${serverNow().toISOString()}`,
      ...(invitationId && { id: `eq.${invitationId}` }),
    }).catch(() => false);
  const accounts = otherAccounts();
  const called = await Promise.all(accounts.map(isCalled));
  return accounts.find((_, index) => called[index]) ?? null;
}
