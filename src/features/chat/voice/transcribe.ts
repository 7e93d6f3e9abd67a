/*
 * Writes out a voice message on request and keeps track of which attachments are being worked on.
 * The file is cached first, then transcribed, and the text is stored before the chat is announced
 * as changed, so whoever reads it again finds the text.
 */
import { create } from 'zustand';

import { storeTranscript } from '../../../database/dao/attachmentsDao';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { chatsChanged } from '../../../services/chatChanges';
import { showFailure } from '../../../store/dialogs';
import { transcribeVoice } from '../../ai/aiService';

/** By attachment: a bubble may go out of sight and come back meanwhile. */
const useRunning = create<Record<string, boolean>>()(() => ({}));

export const useIsTranscribing = (attachmentId: string): boolean =>
  useRunning((running) => running[attachmentId] ?? false);

/** Writes out what is said, and keeps it with the message. */
export async function transcribe(
  message: Message,
  attachment: Attachment,
): Promise<void> {
  const { id, mimeType } = attachment;
  if (useRunning.getState()[id]) return;
  // Set before the first await, so a second press can't slip in between. The state is merged, and
  // other attachments keep their entries.
  useRunning.setState({ [id]: true });
  try {
    const uri = await ensureAttachmentCached(attachment);
    if (uri === null) throw new Error(t('chat', 'fileDownloadFailed'));
    const transcript = await transcribeVoice(uri, mimeType);
    await storeTranscript(message, transcript.trim());
    chatsChanged([message.conversationId]);
  } catch (error) {
    // Failures end in a dialog; the caller's promise still resolves.
    showFailure(t('bubble', 'transcribeFailed'), error);
  } finally {
    // Also after a failure, so it can be tried again.
    useRunning.setState({ [id]: false });
  }
}
