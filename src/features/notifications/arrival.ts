import type { Delivery } from '../../platform/pushes.types';
import { accountForPush, handlePushForOtherAccount } from './otherAccounts';
import { handleQuickReplyResponse } from './quickReply';

/**
 * Whatever comes while no screen need be there: a push, or an answer typed into a
 * notification. The system ends the script soon after.
 */
export async function receive({ data, error }: Delivery): Promise<void> {
  if (error || !data) return;
  const recipient = await accountForPush(data);
  if (recipient.kind === 'other')
    return handlePushForOtherAccount(data, recipient.account);
  if (recipient.kind === 'unknown') return;
  await handleQuickReplyResponse(data);
}
