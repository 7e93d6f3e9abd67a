import { useState } from 'react';

import { t } from '../../i18n';
import { chatsChanged } from '../../services/chatChanges';
import { showFailure } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { setConversationMuted } from '../../sync/conversationStore';
import type { GroupInfo } from './useGroupInfo';

/** Shows at once what was chosen, until it failed or the truth has changed. */
export function useGroupMute({ id, ownUserId, isMuted }: GroupInfo) {
  const [chosen, setChosen] = useState<boolean | null>(null);
  const [known, setKnown] = useState(isMuted);
  if (known !== isMuted) {
    setKnown(isMuted);
    setChosen(null);
  }
  const shown = chosen ?? isMuted;

  async function toggle() {
    const wanted = !shown;
    setChosen(wanted);
    try {
      await setConversationMuted(id, ownUserId, wanted);
      chatsChanged([id]);
      showToast(t('groupInfo', wanted ? 'muted' : 'unmuted'), 'success');
    } catch (error) {
      setChosen(null);
      showFailure(t('groupInfo', 'couldNotChangeNotifications'), error);
    }
  }

  return { isMuted: shown, toggleMute: () => void toggle() };
}
