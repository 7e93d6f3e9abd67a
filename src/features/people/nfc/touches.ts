import { t } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { useAuthStore } from '../../../services/authStore';
import { onSignOut } from '../../../services/signOutHooks';
import { showToast } from '../../../store/toasts';
import { reasonOf } from '../../../utils/reasonOf';
import { nameInContactLink, parseContactQr } from '../contactLink';
import { addContact, findByUsername, isContact } from '../contactsService';
import { forgetTouch, setTouch, useNfcStore } from './nfcStore';

/** Phones that lie against each other send their links again and again. */
const REPEAT_MS = 15_000;

/** The last link that was followed. */
let last: { username: string; at: number } | null = null;

onSignOut(() => {
  last = null;
  forgetTouch();
});

const ownUsername = () => useAuthStore.getState().profile?.username;

function isKnown(username: string, now: number): boolean {
  if (last?.username === username && now - last.at < REPEAT_MS) return true;
  const { touch } = useNfcStore.getState();
  return touch.phase === 'found' && touch.person.username === username;
}

/** Finds out whose phone has touched this one. */
export async function followLink(
  link: string,
  now = performance.now(),
): Promise<void> {
  const username = parseContactQr(link);
  const own = ownUsername();
  if (username === null || username === own || isKnown(username, now)) return;

  const current = { username, at: now };
  last = current;
  haptics.notice('success');
  setTouch({ phase: 'connecting', name: nameInContactLink(link) });
  const person = await findByUsername(username).catch(() => null);
  const isSaved =
    person !== null && (await isContact(person.id).catch(() => false));

  // Another phone may have touched this one since, or its owner signed out.
  if (last !== current || ownUsername() !== own) return;
  if (person) return setTouch({ phase: 'found', person, isSaved });
  forgetTouch();
  showToast(t('nfc', 'notFound'), 'error');
}

/** Adds the person found; says whether that went well, and the person hears it. */
export async function addFoundPerson(): Promise<boolean> {
  const { touch } = useNfcStore.getState();
  if (touch.phase !== 'found') return false;
  const { person } = touch;
  try {
    await addContact(person.id);
  } catch (error) {
    showToast(reasonOf(error, t('nfc', 'addFailed')), 'error');
    return false;
  }
  if (useNfcStore.getState().touch === touch)
    setTouch({ ...touch, isSaved: true });
  const name = person.displayName;
  showToast(t('nfc', 'addedToContacts', { name }), 'success');
  return true;
}
