import { OptionsSheet } from '../../../components/OptionsSheet';
import { useTranslation } from '../../../i18n';
import { openContact } from '../../../services/openConversation';
import { firstWord } from '../../../utils/firstWord';
import { useReachPerson } from '../../people/useReachPerson';
import type { Sender } from '../message/MessageBubble';

type Props = {
  /** The menu is open while there is one. */
  sender: Sender | null;
  onClose: () => void;
};

/** What can be done with somebody who wrote in a group. */
export function SenderMenu({ sender, onClose }: Props) {
  const { t } = useTranslation();
  const { openChat } = useReachPerson();
  const name = sender?.name ?? '';
  return (
    <OptionsSheet
      visible={sender !== null}
      title={name}
      options={[
        {
          key: 'message',
          icon: 'chatbubble-outline',
          label: t('people', 'messageName', { name: firstWord(name) }),
        },
        {
          key: 'view',
          icon: 'person-circle-outline',
          label: t('chatMenu', 'viewContact'),
        },
      ]}
      onClose={onClose}
      onSelect={(key) => {
        if (!sender) return;
        if (key === 'view') openContact(sender.id);
        else void openChat(sender);
      }}
    />
  );
}
