import { t } from '../../i18n';
import { keyValueStore } from '../../platform/keyValueStore';
import { scopedKey } from '../../services/accountSlots';
import { requireUserId } from '../../services/signedInUser';
import { showAlert } from '../../store/dialogs';
import { shared } from '../../utils/shared';

/** Holds who has agreed: it stays when another phone takes the account over. */
const KEY = scopedKey('ovu_ai_consent_v1');

/** Its message is the text to show. */
export class AiConsentDeclinedError extends Error {
  override name = 'AiConsentDeclinedError';
  constructor() {
    super(t('ai', 'declined'));
  }
}

const once = shared<boolean>();

const ask = (userId: string) =>
  new Promise<boolean>((answer) =>
    showAlert(t('ai', 'consentTitle'), t('ai', 'consentBody'), [
      {
        text: t('cards', 'notNow'),
        style: 'cancel',
        onPress: () => answer(false),
      },
      {
        text: t('ai', 'allow'),
        onPress: () => {
          answer(true);
          keyValueStore.setItem(KEY, userId);
        },
      },
    ]),
  );

/** Asks once whether texts may go to the assistant's providers. Fails if not. */
export async function ensureAiConsent(): Promise<void> {
  const userId = requireUserId();
  if (keyValueStore.getItem(KEY) === userId) return;
  if (!(await once(userId, () => ask(userId))))
    throw new AiConsentDeclinedError();
}
