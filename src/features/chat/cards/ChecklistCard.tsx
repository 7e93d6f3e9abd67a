import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import type { ChecklistContent } from '../../productivity/itemContents';

type Props = {
  message: Message;
  checklist: ChecklistContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const ChecklistCard = ({ colors }: Props) => (
  <MessageText text={t('preview', 'checklist')} colors={colors} />
);
