import { t } from '../../../i18n';
import { openWatchTogether } from '../../../services/openConversation';
import { showAlert, showFailure } from '../../../store/dialogs';
import { createTttGame } from '../../productivity/productivityService';

async function startGame(conversationId: string): Promise<void> {
  try {
    await createTttGame(conversationId);
  } catch (error) {
    console.warn('[Conversation] Could not start a game:', error);
    showFailure(t('chat', 'gameFailed'), error);
  }
}

/** Asks what to do together, and begins it in the chat. */
export const offerPlay = (conversationId: string): void =>
  showAlert(t('chat', 'playTogether'), undefined, [
    {
      text: t('chat', 'xoGame'),
      icon: 'grid-outline',
      onPress: () => void startGame(conversationId),
    },
    {
      text: t('nav', 'watchTogether'),
      icon: 'film-outline',
      onPress: () => openWatchTogether({ id: conversationId }),
    },
    { text: t('common', 'cancel'), style: 'cancel' },
  ]);
