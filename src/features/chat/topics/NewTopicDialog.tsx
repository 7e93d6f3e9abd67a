import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';

import { useKeyboardAtOnce } from '../../../components/bringKeyboard';
import { DialogCard } from '../../../components/DialogCard';
import { FormField } from '../../../components/FormField';
import { Overlay } from '../../../components/Overlay';
import { useTranslation } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { MAX_TOPIC_LENGTH } from '../../../sync/topics';
import { useTheme } from '../../../theme/ThemeProvider';
import { typography } from '../../../theme/tokens';
import type { OpenChat } from '../conversation/openChat';
import { createTopic } from './createTopic';

type Props = { chat: OpenChat; isOpen: boolean; onClose: () => void };

export const NewTopicDialog = ({ isOpen, ...card }: Props) => (
  <Overlay
    visible={isOpen}
    from="middle"
    onDismiss={card.onClose}
    dismissBeside={false}
  >
    <NewTopicCard {...card} />
  </Overlay>
);

function NewTopicCard({ chat, onClose }: Omit<Props, 'isOpen'>) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [name, setName] = useState('');
  const [isCreating, setIsCreating] = useState(false);
  const field = useKeyboardAtOnce();

  async function create(): Promise<void> {
    if (isCreating || name.trim() === '') return;
    setIsCreating(true);
    try {
      if (await createTopic(chat, name)) onClose();
    } catch (error) {
      console.warn('[Conversation] Could not create a topic:', error);
      showToast(t('chat', 'topicFailed'), 'error');
    } finally {
      setIsCreating(false);
    }
  }

  return (
    <DialogCard
      title={t('conversation', 'newTopic')}
      action={t('conversation', 'createTopic')}
      canAct={name.trim() !== ''}
      isBusy={isCreating}
      onAct={() => void create()}
      onCancel={onClose}
    >
      <Text
        style={[
          styles.help,
          { color: theme.textSecondary, fontSize: typography.sizeSm },
        ]}
      >
        {t('conversation', 'newTopicHelp')}
      </Text>
      <FormField
        ref={field}
        icon="pricetag-outline"
        label={t('conversation', 'topicNamePlaceholder')}
        value={name}
        onChangeText={setName}
        maxLength={MAX_TOPIC_LENGTH}
        readOnly={isCreating}
        returnKeyType="done"
        onSubmitEditing={() => void create()}
      />
    </DialogCard>
  );
}

const styles = StyleSheet.create({ help: { lineHeight: 20 } });
