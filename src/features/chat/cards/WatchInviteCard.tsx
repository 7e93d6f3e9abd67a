import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';

type Props = {
  message: Message;
  videoId: string;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const WatchInviteCard = ({ colors }: Props) => (
  <MessageText text={t('preview', 'video')} colors={colors} />
);
