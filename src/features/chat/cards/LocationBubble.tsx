import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import type { Place } from '../../../media/locationService';

type Props = {
  message: Message;
  place: Place | null;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const LocationBubble = ({ colors }: Props) => (
  <MessageText text={t('preview', 'location')} colors={colors} />
);
