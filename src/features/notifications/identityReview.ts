import { initI18n, t } from '../../i18n';
import { bumpAccountAlerts } from '../../services/accountSlots';
import { postNotification } from '../../services/notificationChannels';
import { pushRecordsOf } from '../../services/pushRecords';
import type { PushAccount } from './otherAccounts';

export const IDENTITY_REVIEW = 'identity_review';

/**
 * Says what an administrator has decided. Why somebody was refused stands on their
 * screen alone. False for a push about something else.
 */
export async function tellOfReview(
  push: unknown,
  recipient: PushAccount,
): Promise<boolean> {
  const record = pushRecordsOf(push).find(
    ({ kind }) => kind === IDENTITY_REVIEW,
  );
  if (!record) return false;
  if (recipient.kind === 'unknown') return true;
  await initI18n();
  const isVerified = record.outcome === 'approved';
  const title = t('verifyScreen', isVerified ? 'verified' : 'refusedTitle');
  const other = recipient.kind === 'other' ? recipient.account : null;
  if (other) bumpAccountAlerts(other.slot);
  const { recipientId = '' } = record;
  await postNotification({
    identifier: `${IDENTITY_REVIEW}:${recipientId}`,
    title: other ? `${title} · ${other.displayName}` : title,
    body: t('verifyScreen', isVerified ? 'confirmed' : 'refusedBody'),
    data: { kind: IDENTITY_REVIEW, recipientId },
    channel: 'messages',
  });
  return true;
}
