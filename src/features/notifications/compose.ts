import { MessageCryptoService } from '../../crypto/MessageCryptoService';
import { lockedState } from '../../crypto/placeholders';
import type { StoredMessage } from '../../database/dao/messageRows';
import type { News } from '../../database/dao/notificationsDao';
import { isChatHidden } from '../../services/lockedChats';
import { APP_NAME, REPLY_CATEGORY } from '../../services/notificationChannels';
import type { MessageData } from '../../services/pushRecords';
import { labelOf, newMessage, notificationLine } from './notificationLine';
import { getShowMessageText } from './privacy';

/** Who has written, and where, unless nobody may know. */
export const titleOf = (
  names: (string | null | undefined)[],
  isHidden: boolean,
): string => (!isHidden && names.filter(Boolean).join(' · ')) || APP_NAME;

/** Undefined while no key opens it. `forDisplay`: without waiting for one. */
export async function textOf(
  message: StoredMessage,
  options: { forDisplay?: boolean } = {},
): Promise<string | null | undefined> {
  const { conversationId, keyEpoch, encryptionVersion } = message;
  const { storedContent } = message;
  if (encryptionVersion === 0 || !storedContent) return storedContent;
  const content = await MessageCryptoService.decrypt(
    conversationId,
    keyEpoch,
    storedContent,
    message,
    options,
  );
  return lockedState({ encryptionVersion, content }) ? undefined : content;
}

/**
 * How a message's notification reads with what this phone knows by now. In a
 * locked chat it says neither who has written nor what.
 */
export async function composeNotification(
  record: MessageData,
  news?: News | null,
) {
  const message = news?.message;
  const [isHidden, text] = await Promise.all([
    isChatHidden(record.conversationId),
    message && textOf(message, { forDisplay: true }),
  ]);
  const isWhole = message && text !== undefined;
  const names = [
    news?.writer ?? record.senderName,
    news?.group ?? record.groupName,
  ];
  const said = isWhole ? notificationLine(message.messageType, text) : null;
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
