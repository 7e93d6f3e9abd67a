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

/**
 * How a message's notification reads with what this phone knows by now. In a
 * locked chat it says neither who has written nor what.
 */
export async function composeNotification(
  record: MessageData,
  news?: News | null,
) {
  const [isHidden, message] = await Promise.all([
    isChatHidden(record.conversationId),
    news?.message && openMessage(news.message),
  ]);
  const isWhole = message && lockedState(message) === null;
  const names = [
    news?.writer ?? record.senderName,
    news?.group ?? record.groupName,
  ];
  const said = isWhole ? notificationLine(message) : null;
  return {
    identifier: `message:${record.messageId}`,
    title: titleOf(names, isHidden),
    body:
      isHidden || !getShowMessageText()
        ? newMessage()
        : (said ?? labelOf(record)),
    data: isWhole ? { ...record, withText: true as const } : record,
    ...(!isHidden && !news?.isReadOnly && { category: REPLY_CATEGORY }),
  };
}
