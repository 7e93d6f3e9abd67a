import { lockedState } from '../../crypto/placeholders';
import type { News } from '../../database/dao/notificationsDao';
import { isChatHidden } from '../../services/lockedChats';
import { APP_NAME, REPLY_CATEGORY } from '../../services/notificationChannels';
import type { MessageData } from '../../services/pushRecords';
import { openMessage } from '../../sync/openedMessages';
import { labelOf, newMessage, notificationLine } from './notificationLine';
import { getShowMessageText } from './privacy';

/** Who has written, and where, unless nobody may know. */
export const titleOf = (
  names: (string | null | undefined)[],
  isHidden: boolean,
): string => (!isHidden && names.filter(Boolean).join(' · ')) || APP_NAME;

/** What the notifications of a chat may say. */
export type Discretion = {
  /** Neither who has written nor what: the chat is locked. */
  isHidden: boolean;
  saysText: boolean;
};

export const discretionOf = async (
  conversationId: string,
): Promise<Discretion> => ({
  isHidden: await isChatHidden(conversationId),
  saysText: getShowMessageText(),
});

/** How a message's notification reads with what this phone knows by now. */
export async function composeNotification(
  record: MessageData,
  { isHidden, saysText }: Discretion,
  news?: News | null,
) {
  const message = news?.message && (await openMessage(news.message));
  const isWhole = message && lockedState(message) === null;
  const names = [
    news?.writer ?? record.senderName,
    news?.group ?? record.groupName,
  ];
  const said = isWhole ? notificationLine(message) : null;
  return {
    identifier: `message:${record.messageId}`,
    title: titleOf(names, isHidden),
    body: isHidden || !saysText ? newMessage() : (said ?? labelOf(record)),
    data: isWhole ? { ...record, withText: true as const } : record,
    ...(!isHidden && !news?.isReadOnly && { category: REPLY_CATEGORY }),
  };
}
