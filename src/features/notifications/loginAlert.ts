import { initI18n, t } from '../../i18n';
import { accountOfUser, ACTIVE_SLOT } from '../../services/accountSlots';
import { postNotification } from '../../services/notificationChannels';
import { pushRecordsOf } from '../../services/pushRecords';
import { noteSignInEnd } from '../../services/signInEnd';

export const LOGIN_ALERT = 'login_alert';

/**
 * Another phone has taken an account of this one. Told whether or not its sign-in
 * has ended here already. False for a push about something else.
 */
export async function tellOfOtherPhone(push: unknown): Promise<boolean> {
  const record = pushRecordsOf(push).find(({ kind }) => kind === LOGIN_ALERT);
  if (!record) return false;
  const { recipientId = '', deviceName } = record;
  const account = accountOfUser(recipientId);
  if (account) noteSignInEnd('replaced', account.slot);
  await initI18n();
  const title = t('loginAlert', 'title');
  const isOther = account && account.slot !== ACTIVE_SLOT;
  await postNotification({
    identifier: `${LOGIN_ALERT}:${recipientId}`,
    title: isOther ? `${title} · ${account.displayName}` : title,
    body: t('loginAlert', 'body', {
      device: deviceName || t('loginAlert', 'unnamedDevice'),
    }),
    data: { kind: LOGIN_ALERT, recipientId },
    channel: 'messages',
  });
  return true;
}
