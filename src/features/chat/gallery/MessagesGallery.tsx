import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import type { Message } from '../../../database/records';
import { MessageActionsSheet } from '../actions/MessageActionsSheet';
import { sameRun } from '../bubbles/runs';
import { MessageBubble } from '../message/MessageBubble';
import { ChatWallpaper } from '../wallpaper/WallpaperBackground';
import { OWN, samples, type Sample } from './samples';

const nothing = () => undefined;
const always = () => true;

/** Every kind of message, for whoever changes how one is drawn. */
export function MessagesGallery({ page }: { page: string }) {
  const shown = samples[page] ?? [];
  const isGroup = /group$/i.test(page);
  const [selected, setSelected] = useState<Message | null>(null);
  return (
    <ChatWallpaper preset={null}>
      <ScrollView contentContainerStyle={styles.content}>
        {shown.map((sample, place) => (
          <Row
            key={sample.message.id}
            {...sample}
            inGroup={isGroup}
            older={shown[place - 1]}
            newer={shown[place + 1]}
            onLongPress={setSelected}
          />
        ))}
      </ScrollView>
      <MessageActionsSheet
        message={selected}
        reactions={[]}
        selfUserId={OWN}
        situation={{
          isGroup,
          canWrite: true,
        }}
        onClose={() => setSelected(null)}
        onAction={() => setSelected(null)}
        onToggleReaction={nothing}
      />
    </ChatWallpaper>
  );
}

type RowProps = Sample & {
  inGroup: boolean;
  older: Sample | undefined;
  newer: Sample | undefined;
  onLongPress: (message: Message) => void;
};

function Row({
  message,
  reactions,
  attachment,
  replyTo,
  inGroup,
  older,
  newer,
  onLongPress,
}: RowProps) {
  const joinsOlder = sameRun(older?.message, message, always);
  return (
    <View testID="message">
      <MessageBubble
        message={message}
        isOwnMessage={message.senderId === OWN}
        reactions={reactions}
        attachment={attachment}
        senderName={message.imported?.author ?? 'Omar Nasser'}
        inGroup={inGroup}
        joinsOlder={joinsOlder}
        joinsNewer={sameRun(newer?.message, message, always)}
        replyToMessage={replyTo}
        replyToSenderName="Omar Nasser"
        onPressSender={nothing}
        onPressReply={nothing}
        onRetry={nothing}
        onToggleReaction={nothing}
        onLongPress={onLongPress}
      />
    </View>
  );
}

const styles = StyleSheet.create({ content: { paddingVertical: 8 } });
