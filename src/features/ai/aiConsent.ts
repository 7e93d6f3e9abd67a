import { t } from '../../i18n';
import { keyValueStore } from '../../platform/keyValueStore';
import { scopedKey } from '../../services/accountSlots';
import { showAlert } from '../../store/dialogs';
import { shared } from '../../utils/shared';

const KEY = scopedKey('ovu_ai_consent_v1');
const ALLOWED = 'yes';

/** Its message is the text to show. */
export class AiConsentDeclinedError extends Error {
  override name = 'AiConsentDeclinedError';
  constructor() {
    super(t('ai', 'declined'));
  }
}

const once = shared<boolean>();

const ask = () =>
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
          keyValueStore.setItem(KEY, ALLOWED);
        },
      },
    ]),
  );

/** Asks once whether texts may go to the assistant's providers. Fails if not. */
export async function ensureAiConsent(): Promise<void> {
  if (keyValueStore.getItem(KEY) === ALLOWED) return;
  if (!(await once('consent', ask))) throw new AiConsentDeclinedError();
}
