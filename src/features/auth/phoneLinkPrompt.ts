import { create } from 'zustand';

import { getItemAsync, setItemAsync } from '../../services/accountSecureStore';
import { signedInPhone } from '../../services/signedInUser';

const DISMISSED_KEY = 'ovu_phone_link_dismissed_at';
const HIDDEN_MS = 7 * 24 * 60 * 60 * 1_000;

type PhoneLinkPrompt = {
  /** Whoever has no phone number isn't asked for one at present. */
  dismissed: boolean;
  /** For the account whose data is being prepared. */
  load: () => Promise<void>;
  dismiss: () => void;
};

export const usePhoneLinkPromptStore = create<PhoneLinkPrompt>()((set) => ({
  dismissed: true,

  async load() {
    set({ dismissed: true });
    if (signedInPhone() !== '') return;
    try {
      const at = Number(await getItemAsync(DISMISSED_KEY));
      set({ dismissed: at > 0 && Date.now() - at < HIDDEN_MS });
    } catch {
      // Asked at another start: nobody is kept from their chats by this.
    }
  },

  dismiss() {
    set({ dismissed: true });
    setItemAsync(DISMISSED_KEY, String(Date.now())).catch(() => undefined);
  },
}));
