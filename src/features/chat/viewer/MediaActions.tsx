import { IconButton } from '../../../components/IconButton';
import { useBusy } from '../../../components/useBusy';
import { useTranslation } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import {
  type MediaAction,
  openConversation,
} from '../../../services/openConversation';
import { useChatListStore } from '../list/chatListStore';
import { givenFile, saveMedia } from './saveFile';
import type { PageFile } from './usePageFile';

/** What can be done with the photo or video in view. */
export function MediaActions({ attachment, address }: PageFile) {
  const { t } = useTranslation();
  const [isSaving, runOnce] = useBusy();
  const isOut = useChatListStore(({ chats }) =>
    chats.some(
      ({ id, membership }) =>
        id === attachment?.conversationId && membership !== 'in',
    ),
  );
  if (!attachment) return null;

  /** The chat does it, however far up the message lies there. */
  const leaveFor = (mediaAction: MediaAction) =>
    openConversation({
      id: attachment.conversationId,
      mediaAction,
      mediaMessageId: attachment.messageId,
    });
  async function save() {
    const uri = attachment && (await ensureAttachmentCached(attachment));
    if (!uri) return;
    await saveMedia(givenFile(attachment, uri), {
      saved: t('viewer', 'saved'),
      allowPhotos: t('viewer', 'allowPhotos'),
    });
  }

  return (
    <>
      {!isOut && (
        <IconButton
          variant="glass"
          testID="media-viewer-reply"
          icon="arrow-undo-outline"
          label={t('viewer', 'replyPhoto')}
          onPress={() => leaveFor('reply')}
        />
      )}
      <IconButton
        variant="glass"
        testID="media-viewer-forward"
        icon="arrow-redo-outline"
        label={t('viewer', 'forwardPhoto')}
        onPress={() => leaveFor('forward')}
      />
      <IconButton
        variant="glass"
        testID="media-viewer-share-or-save"
        icon="download-outline"
        label={t('viewer', 'share')}
        disabled={address === null}
        busy={isSaving}
        onPress={() => runOnce(save)}
      />
    </>
  );
}
