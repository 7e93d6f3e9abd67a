import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import type { EventContent } from '../../productivity/itemContents';

type Props = {
  message: Message;
  event: EventContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const EventCard = ({ colors }: Props) => (
  <MessageText text={t('preview', 'event')} colors={colors} />
);
