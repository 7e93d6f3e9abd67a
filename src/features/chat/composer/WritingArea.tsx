import { memo, type RefObject, useRef } from 'react';
import { StyleSheet } from 'react-native';

import { useTranslation } from '../../../i18n';
import type { SharedFile } from '../../../platform/sharedContent.types';
import { useTheme } from '../../../theme/ThemeProvider';
import { AttachmentSheet } from '../attach/AttachmentSheet';
import { PickedPreview } from '../attach/PickedPreview';
import { useAttaching } from '../attach/useAttaching';
import { useSharedContent } from '../attach/useSharedContent';
import { Raised } from '../lift/Raised';
import { usePanelRoom } from '../lift/usePanelRoom';
import type { OpenChat } from '../openChat/openChat';
import type { NameOf } from '../openChat/useChatDetails';
import { Coverable } from '../recorder/Coverable';
import { useChatRecorder } from '../recorder/useChatRecorder';
import type { Words } from '../sending/useDraft';
import { PostingIn } from '../topics/PostingIn';
import { Composer } from './Composer';
import { LiveLocationBar } from './LiveLocationBar';
import { ReplyBar } from './ReplyBar';
import { ScheduleMessageSheet } from './ScheduleMessageSheet';
import type { Composing } from './useComposing';
import { usePresence } from './usePresence';
import { useScheduling } from './useScheduling';

type Props = {
  chat: OpenChat;
  composing: Composing;
  isGroup: boolean;
  nameOf: NameOf;
  chatName: string;
  headerBottom: RefObject<number>;
  /** The status that the text is going to answer; empty for none. */
  statusReply: string;
  /** What was begun here, as far as is known. */
  draft: string;
  /** Something was shared, and this chat chosen for it. */
  isGivenShare: boolean;
  onExport: (file: SharedFile) => void;
};

/** The lower end of an open chat: what is going to be said, and to what. */
export const WritingArea = memo(function WritingArea({
  chat,
  composing,
  isGroup,
  nameOf,
  chatName,
  headerBottom,
  statusReply,
  draft,
  isGivenShare,
  onExport,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const sendTyping = usePresence(chat);
  const recorder = useChatRecorder(chat.id, composing.sendFiles);
  const { replyTo } = composing;
  const words = useRef<Words>(null);
  const attaching = useAttaching({
    conversationId: chat.id,
    sendFiles: composing.sendFiles,
    words,
  });
  useSharedContent({
    isDue: isGivenShare,
    chatName,
    words,
    isPreviewing: attaching.picked !== null,
    preview: attaching.pick,
    sendFiles: composing.sendFiles,
    onExport,
  });
  const scheduling = useScheduling(chat, composing);
  const panelRoom = usePanelRoom();
  return (
    <>
      <Raised
        style={[
          styles.area,
          {
            borderTopColor: theme.border,
            backgroundColor: theme.background,
            // Beyond the screen, until it is raised.
            marginBottom: -panelRoom,
          },
        ]}
      >
        <Coverable recorder={recorder}>
          <LiveLocationBar conversationId={chat.id} />
          <PostingIn topics={chat.topics} />
        </Coverable>
        {replyTo && (
          <Coverable recorder={recorder}>
            <ReplyBar
              message={replyTo}
              senderName={
                replyTo.senderId === chat.ownUserId
                  ? null
                  : (nameOf(replyTo.senderId) ?? t('bubble', 'aMessage'))
              }
              onCancel={composing.cancelReply}
            />
          </Coverable>
        )}
        <Composer
          chat={chat}
          canMention={isGroup}
          begin={statusReply && `Replying to ${statusReply}: `}
          draft={draft}
          onSend={composing.send}
          onSchedule={scheduling.ask}
          onSendGif={composing.sendGif}
          onSendSticker={composing.sendSticker}
          isSheetOpen={attaching.isOpen}
          onOpenSheet={attaching.setIsOpen}
          onTakePhoto={attaching.takePhoto}
          recorder={recorder}
          sendTyping={sendTyping}
          fieldRef={composing.field}
          wordsRef={words}
        />
      </Raised>
      <AttachmentSheet
        isOpen={attaching.isOpen}
        expandedTop={headerBottom.current}
        onClose={() => attaching.setIsOpen(false)}
        onSelect={attaching.select}
        onPick={attaching.pick}
      />
      <ScheduleMessageSheet {...scheduling.sheet} />
      {attaching.picked && (
        <PickedPreview
          picked={attaching.picked}
          chatName={chatName}
          onCancel={attaching.cancel}
          onSend={attaching.send}
        />
      )}
    </>
  );
});

const styles = StyleSheet.create({
  area: { borderTopWidth: StyleSheet.hairlineWidth },
});
