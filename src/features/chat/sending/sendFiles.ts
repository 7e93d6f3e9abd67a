import type { Recording } from '../../../database/dao/recordingsDao';
import type { OutgoingFile } from '../../../database/dao/uploadQueueDao';
import type { Message, MessageType } from '../../../database/records';
import { keepFile } from '../../../media/keepFile';
import { STICKER_PIXELS } from '../../../media/myStickers';
import { documentFile, PLAIN_FILE } from '../../../media/outgoingFile';
import type { PickedDocument } from '../../../media/pickDocument';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { chatsChanged } from '../../../services/chatChanges';
import { processQueueOnce } from '../../../sync/messageQueue';
import {
  insertOutgoingMediaMessage,
  newAttachment,
  newMessage,
  notePicked,
} from '../../../sync/outgoingMessages';
import { forgetPicked } from '../../../sync/unstoredWords';
import type { Outgoing } from '../openChat/messageFeed';
import { filesBefore, keepsFiles } from './filesBefore';

/** A message with a file that lies where it was picked. */
export type PickedItem = {
  messageType: MessageType;
  caption: string | null;
  /** What the chat's draft says. It goes in the moment in which this is kept. */
  draft?: string;
  file: OutgoingFile;
  /** Until then the file isn't there yet. */
  made?: Promise<unknown>;
};

export type MediaOptions = {
  /** Of a photo: larger and finer. */
  hd?: boolean;
  /** Of a photo: it is in the size and quality that it is sent in. */
  isFinal?: boolean;
  /** Of a photo: it opens once, and nothing is said with it. */
  viewOnce?: boolean;
  caption?: string;
  draft?: string;
};

export function mediaItem(
  { uri, kind, thumbnail = null, ...picked }: PickedMedia,
  {
    hd = false,
    isFinal = false,
    viewOnce = false,
    caption = '',
    draft,
  }: MediaOptions = {},
): PickedItem {
  const isOnce = viewOnce && kind === 'image';
  const photo = isFinal ? 'final_photo' : hd ? 'photo_hd' : 'photo';
  return {
    messageType: isOnce ? 'view_once_image' : kind,
    caption: isOnce ? null : caption.trim() || null,
    draft,
    file: {
      ...picked,
      localUri: uri,
      storageBucket: 'chat-media',
      waveform: null,
      // Nobody sees anything of a photo that opens once.
      thumbnail: isOnce ? null : thumbnail,
      fileName: null,
      preparation: kind === 'video' ? 'video' : photo,
    },
  };
}

export const documentItem = (document: PickedDocument): PickedItem => ({
  messageType: 'document',
  caption: null,
  file: documentFile(document),
});

/** The person keeps theirs: what is sent is a copy. */
export const stickerItem = (uri: string): PickedItem => ({
  messageType: 'sticker',
  caption: null,
  file: {
    ...PLAIN_FILE,
    localUri: uri,
    storageBucket: 'chat-media',
    mimeType: 'image/png',
    width: STICKER_PIXELS,
    height: STICKER_PIXELS,
  },
});

/** Nobody sees anything of one that plays once. */
export const voiceItem = ({
  localUri,
  durationMs,
  waveform,
  isViewOnce,
}: Recording): PickedItem => ({
  messageType: isViewOnce ? 'view_once_voice' : 'voice',
  caption: null,
  file: {
    ...PLAIN_FILE,
    localUri,
    storageBucket: 'voice-notes',
    mimeType: 'audio/mp4',
    durationMs,
    waveform: isViewOnce ? null : waveform,
  },
});

type Shown = { item: PickedItem; message: Message };

/**
 * All are in the chat at once, and noted. One after another they are then kept on
 * the phone, each with its message, and leave. Returns those that couldn't be
 * kept; they are out of the chat again.
 */
export async function sendFiles(
  {
    id: conversationId,
    ownUserId: senderId,
    feed,
  }: { id: string; ownUserId: string; feed: Outgoing },
  items: PickedItem[],
): Promise<PickedItem[]> {
  const shown = items.map((item): Shown => {
    const { messageType, caption: content, file, made } = item;
    // Its failure counts when its turn comes.
    made?.catch(() => undefined);
    const message = newMessage({
      conversationId,
      senderId,
      messageType,
      content,
    });
    const shownFile = newAttachment(message, file);
    feed.show(message, made ? { ...shownFile, localUri: null } : shownFile);
    return { item, message };
  });
  notePicked(
    shown.flatMap(({ item: { file, made, draft }, message }) =>
      // What is still made has its own way back.
      made ? [] : [{ message: { ...message, draft }, file }],
    ),
  );
  const failed: PickedItem[] = [];
  let stored = filesBefore(conversationId);
  const areKept = keepsFiles(conversationId);
  for (const { item, message } of shown) {
    const { clientMessageId } = message;
    const takeBack = (error: unknown) => {
      console.warn('[Conversation] Could not keep a file:', error);
      forgetPicked(clientMessageId);
      feed.takeBack(clientMessageId);
      chatsChanged([conversationId]);
      failed.push(item);
    };
    try {
      await item.made;
      const file = await keepFile(clientMessageId, item.file);
      // The next is copied meanwhile: what isn't here is lost with the page.
      stored = insertOutgoingMediaMessage(
        { ...message, draft: item.draft },
        file,
        stored,
      ).then(() => feed.kept(clientMessageId), takeBack);
    } catch (error) {
      takeBack(error);
    }
  }
  await stored;
  areKept();
  // What takes long to prepare would hold up what isn't kept yet.
  void processQueueOnce();
  return failed;
}
