import { askForPhoneOf, knownPhoneOf } from '../../crypto/peoplesPhones';
import { findSharedChat } from '../../database/dao/groupMembersDao';
import { t } from '../../i18n';
import { noteScreen, openScreen } from '../../services/openConversation';
import { showAlert } from '../../store/dialogs';

/** Leads to the numbers that the user compares with this person. */
export async function openSafetyCheck(person: {
  id: string;
  name: string;
}): Promise<void> {
  const { id, name } = person;
  const isStillHere = noteScreen();
  const refuse = (reason: string) =>
    showAlert(t('groupInfo', 'notAvailable'), reason);
  try {
    const chat = await findSharedChat(id);
    if (chat === null) return refuse(t('securityCode', 'noChat', { name }));
    // The screen looks whether they have another one by now.
    const phone = (await knownPhoneOf(id)) ?? (await askForPhoneOf(id, chat));
    if (!isStillHere()) return;
    if (phone === null) return refuse(t('groupInfo', 'noKeys'));
    openScreen('security/verify/[deviceId]', { deviceId: phone.deviceId });
  } catch (error) {
    console.warn('[security] No numbers to compare:', error);
    if (isStillHere()) refuse(t('people', 'serverUnreachable'));
  }
}
