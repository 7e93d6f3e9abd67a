import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import type { PollContent } from '../../productivity/itemContents';

type Props = {
  message: Message;
  poll: PollContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const PollCard = ({ colors }: Props) => (
  <MessageText text={t('preview', 'poll')} colors={colors} />
);
