import { useState } from 'react';

import { FieldDialog } from '../../../components/FieldDialog';
import { useTranslation } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { MAX_TOPIC_LENGTH } from '../../../sync/topics';
import type { OpenChat } from '../openChat/openChat';
import { createTopic } from './createTopic';

type Props = {
  chat: OpenChat;
  isOpen: boolean;
  onClose: () => void;
  onCreated: () => void;
};

export function NewTopicDialog({ chat, isOpen, onClose, onCreated }: Props) {
  const { t } = useTranslation();
  const [isCreating, setIsCreating] = useState(false);

  async function create(name: string): Promise<void> {
    setIsCreating(true);
    try {
      if (!(await createTopic(chat, name))) return;
      onClose();
      onCreated();
    } catch (error) {
      console.warn('[Conversation] Could not create a topic:', error);
      showAlert(t('chat', 'topicFailed'));
    } finally {
      setIsCreating(false);
    }
  }

  return (
    <FieldDialog
      visible={isOpen}
      title={t('conversation', 'newTopic')}
      hint={t('conversation', 'newTopicHelp')}
      initial=""
      placeholder={t('conversation', 'topicNamePlaceholder')}
      maxLength={MAX_TOPIC_LENGTH}
      action={t('conversation', 'createTopic')}
      isSaving={isCreating}
      onSave={(name) => void create(name)}
      onClose={onClose}
    />
  );
}
