import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { MessageText } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import type { GameContent } from '../../productivity/itemContents';

type Props = {
  message: Message;
  game: GameContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

export const TicTacToeCard = ({ colors }: Props) => (
  <MessageText text={t('preview', 'game')} colors={colors} />
);
