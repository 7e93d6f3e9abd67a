import { StyleSheet, View } from 'react-native';

import { useStableCallback } from '../../../components/useStableCallback';
import { useTranslation } from '../../../i18n';
import {
  captureFromCamera,
  pickImageFromLibrary,
} from '../../../media/mediaPickers';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { useTheme } from '../../../theme/ThemeProvider';
import type { OpenChat } from '../conversation/openChat';
import type { NameOf } from '../conversation/useChatDetails';
import { usePresence } from '../conversation/usePresence';
import { Composer } from './Composer';
import { ReplyBar } from './ReplyBar';
import { mediaItem } from './sendFiles';
import type { Composing } from './useComposing';

type Props = {
  chat: OpenChat;
  composing: Composing;
  nameOf: NameOf;
  /** The status that the text is going to answer; empty for none. */
  statusReply: string;
  /** What was begun here, as far as is known. */
  draft: string;
};

/** The lower end of an open chat: what is going to be said, and to what. */
export function WritingArea({
  chat,
  composing,
  nameOf,
  statusReply,
  draft,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const sendTyping = usePresence(chat);
  const { replyTo } = composing;
  const sendPicked = useStableCallback(
    async (pick: () => Promise<PickedMedia | null>) => {
      const picked = await pick();
      if (picked) await composing.sendFiles([mediaItem(picked)]);
    },
  );
  return (
    <View style={[styles.area, { borderTopColor: theme.border }]}>
      {replyTo && (
        <ReplyBar
          message={replyTo}
          senderName={
            replyTo.senderId === chat.ownUserId
              ? null
              : (nameOf(replyTo.senderId) ?? t('bubble', 'aMessage'))
          }
          onCancel={composing.cancelReply}
        />
      )}
      <Composer
        conversationId={chat.id}
        begin={statusReply && `Replying to ${statusReply}: `}
        draft={draft}
        onSend={composing.send}
        onAttach={() => void sendPicked(pickImageFromLibrary)}
        onTakePhoto={() => void sendPicked(() => captureFromCamera('photo'))}
        sendTyping={sendTyping}
        fieldRef={composing.field}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { borderTopWidth: StyleSheet.hairlineWidth },
});
