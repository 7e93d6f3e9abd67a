import type { OutgoingFile } from '../../../database/dao/uploadQueueDao';
import type { MessageType } from '../../../database/records';
import { extensionOf, persistOutgoingFile } from '../../../media/mediaFolder';
import type { PickedDocument } from '../../../media/pickDocument';
import { files } from '../../../platform/files';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { chatsChanged } from '../../../services/chatChanges';
import { processQueueOnce } from '../../../sync/messageQueue';
import {
  insertOutgoingMediaMessage,
  newAttachment,
  newMessage,
} from '../../../sync/outgoingMessages';
import type { OpenChat } from '../conversation/openChat';

/** A message with a file that lies where it was picked. */
export type PickedItem = {
  messageType: MessageType;
  caption: string | null;
  file: OutgoingFile;
};

export type MediaOptions = {
  /** Of a photo: larger and finer. */
  hd?: boolean;
  /** Of a photo: it opens once, and nothing is said with it. */
  viewOnce?: boolean;
  caption?: string;
};

export function mediaItem(
  {
    uri,
    kind,
    thumbnail = null,
    ...picked
  }: PickedMedia & { thumbnail?: string | null },
  { hd = false, viewOnce = false, caption = '' }: MediaOptions = {},
): PickedItem {
  const isOnce = viewOnce && kind === 'image';
  const photo = hd ? 'photo_hd' : 'photo';
  return {
    messageType: isOnce ? 'view_once_image' : kind,
    caption: isOnce ? null : caption.trim() || null,
    file: {
      ...picked,
      localUri: uri,
      storageBucket: 'chat-media',
      waveform: null,
      thumbnail,
      fileName: null,
      preparation: kind === 'video' ? 'video' : photo,
    },
  };
}

export const documentItem = ({
  uri,
  name,
  ...document
}: PickedDocument): PickedItem => ({
  messageType: 'document',
  caption: null,
  file: {
    ...document,
    localUri: uri,
    fileName: name,
    storageBucket: 'documents',
    durationMs: null,
    waveform: null,
    width: null,
    height: null,
    thumbnail: null,
    preparation: null,
  },
});

function endingOf({ fileName, localUri, preparation }: OutgoingFile): string {
  if (fileName !== null) return extensionOf(fileName);
  return extensionOf(localUri) || (preparation === 'video' ? '.mp4' : '.jpg');
}

/**
 * All are in the chat at once. One after another they are then kept on the
 * phone, each in the moment in which its message is, and leave. Returns those
 * that couldn't be kept; they are out of the chat again.
 */
export async function sendFiles(
  { id: conversationId, ownUserId: senderId, feed }: OpenChat,
  items: PickedItem[],
): Promise<PickedItem[]> {
  const shown = items.map((item) => {
    const { messageType, caption: content, file } = item;
    const message = newMessage({
      conversationId,
      senderId,
      messageType,
      content,
    });
    feed.show(message, newAttachment(message, file));
    return { item, message };
  });
  const failed: PickedItem[] = [];
  for (const { item, message } of shown) {
    const { clientMessageId } = message;
    try {
      const localUri = await persistOutgoingFile(
        item.file.localUri,
        clientMessageId + endingOf(item.file),
      );
      const info = await files.infoAsync(localUri);
      await insertOutgoingMediaMessage(message, {
        ...item.file,
        localUri,
        byteSize: info?.size ?? item.file.byteSize,
      });
      feed.kept(clientMessageId);
      void processQueueOnce();
    } catch (error) {
      console.warn('[Conversation] Could not keep a file:', error);
      feed.takeBack(clientMessageId);
      chatsChanged([conversationId]);
      failed.push(item);
    }
  }
  return failed;
}
