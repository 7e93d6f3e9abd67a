/*
 * Draws one chat of the list: its face, a title line with the time, and a preview line. ChatRow
 * works out who is typing and the spoken label, then passes the chat down to TitleLine and
 * PreviewLine. The preview shows the typist first, then a draft, then the last message; where a
 * name or text hasn't arrived, ToCome holds its place. A touch begins loading the chat before the
 * press is complete, and useTouch makes sure the press opens the chat that was touched.
 */
import { memo, useRef } from 'react';
import { type DimensionValue, StyleSheet, Text, View } from 'react-native';

import { AnimatedPressable } from '../../../components/AnimatedPressable';
import { Avatar } from '../../../components/Avatar';
import { Badge } from '../../../components/Badge';
import { Icon } from '../../../components/Icon';
import {
  useIsVerified,
  VerifiedBadge,
} from '../../../components/VerifiedBadge';
import type { ConversationPreview } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import type { Translate } from '../../../i18n/types';
import { alongLayout } from '../../../messages/textDirection';
import { isChatLocked } from '../../../services/chatLock';
import { prefetchChat, warmChats } from '../../../sync/chatWarmup';
import { useFirstCatchUp } from '../../../sync/firstCatchUp';
import { useTheme } from '../../../theme/ThemeProvider';
import {
  column,
  layout,
  radius,
  roomForDots,
  spacing,
  typeStyles,
  typography,
} from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import { shownText } from '../text/shownText';
import { useChatListStore } from './chatListStore';
import { isMuted } from './isMuted';
import { LastMessageTick } from './LastMessageTick';
import { draftLabel, labelled, partsOf, previewLabel } from './previewLabel';
import { PreviewTypeIcon } from './PreviewTypeIcon';
import { spokenChat } from './spokenChat';
import { useIsOnline } from './useIsOnline';
import { useTypist } from './useTypist';

type Props = {
  chat: ConversationPreview;
  /**
   * Comes from the list, which grows it with the font: 74 at a scale of 1, 82 at 1.3. The row has
   * to keep to it exactly, as the list multiplies it by the number of chats for the ground behind
   * them.
   */
  height: number;
  /** Times are written from here, so rows are drawn anew when it changes. */
  today: string;
  isSelected: boolean;
  /**
   * This and onLongPress have to stay the same functions between renders, or memo no longer spares
   * the rows a redraw.
   */
  onOpen: (chat: ConversationPreview) => void;
  onLongPress: (chat: ConversationPreview) => void;
};

const AVATAR = 52;
/** Whatever lasts longer is no touch of this row any more. */
const TOUCH_MS = 1_000;

/**
 * While many write, the list may give a row to another chat under the finger:
 * `meant` is the one that was touched.
 */
function useTouch(chat: ConversationPreview) {
  // A ref, because noting a touch must not redraw the row. With -Infinity the time passed is
  // infinite, so a press without a touch before it takes the chat now shown.
  const touched = useRef({ chat, at: -Infinity });
  return {
    begin(): void {
      touched.current = { chat, at: performance.now() };
    },
    // Touched at 5000 as chat A and given to B meanwhile, the row still answers A at 5180, as 180
    // is below 1000. At 6200 it answers B.
    meant: (): ConversationPreview =>
      performance.now() - touched.current.at < TOUCH_MS
        ? touched.current.chat
        : chat,
  };
}

/** One chat of the list. */
export const ChatRow = memo(function ChatRow(props: Props) {
  const { chat, height, isSelected, onOpen, onLongPress } = props;
  const theme = useTheme();
  const { t } = useTranslation();
  const isOnline = useIsOnline(chat.peerUserId);
  // The hook has to run for groups too, so they pass null instead of skipping it.
  const isVerified = useIsVerified(
    chat.kind === 'direct' ? chat.peerUserId : null,
  );
  const typist = useTypist(chat);
  const touch = useTouch(chat);
  // Null when nobody types. A typist without a name leaves just the state, as filter drops the
  // empty part and with it the space between.
  const typing =
    typist &&
    [typist.name && alongLayout(typist.name), t('chatList', typist.state)]
      .filter(Boolean)
      .join(' ');
  const isToCome = useIsTextToCome(chat);
  // The label speaks for the lines inside, which are hidden from screen readers. Whatever is added
  // to them has to reach spokenChat as well, or it is never read out.
  return (
    <AnimatedPressable
      testID="chat-row"
      aria-label={spokenChat(chat, {
        isVerified,
        line: typing ?? (isToCome ? '' : oneLine(textOf(chat, t))),
        isTyping: typing !== null,
      })}
      aria-selected={isSelected || undefined}
      activeScale={0.985}
      haptic={false}
      containerStyle={[styles.place, { height }]}
      onPressIn={() => {
        // Has to come at the start of the touch, while the row still belongs to the chat under the
        // finger.
        touch.begin();
        // Any other that is still being read would hold this one up.
        void warmChats([]);
        // Gains the time between touching and letting go. A locked chat isn't loaded ahead like
        // this.
        if (!isChatLocked(chat.id)) void prefetchChat(chat.id);
      }}
      onPress={() => onOpen(touch.meant())}
      onLongPress={() => onLongPress(touch.meant())}
      style={({ pressed }) => [
        styles.row,
        (pressed || isSelected) && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      {chat.title ? (
        <Avatar
          name={chat.title}
          url={chat.avatarUrl}
          size={AVATAR}
          isOnline={isOnline}
        />
      ) : (
        <ToCome width={AVATAR} height={AVATAR} />
      )}
      <View aria-hidden style={styles.lines}>
        <TitleLine chat={chat} />
        <PreviewLine chat={chat} typing={typing} />
      </View>
    </AnimatedPressable>
  );
});

/**
 * The height is a plain number because the rounding is half of it; the width may also be a share
 * such as 70%.
 */
type Room = { width: DimensionValue; height: number };

/** Keeps the place of a face or a line that isn't here yet. */
function ToCome({ width, height }: Room) {
  // Half the height as radius makes a circle of 52 by 52 and a bar with round ends of 120 by 12.
  const theme = useTheme();
  return (
    <View
      style={{
        width,
        height,
        borderRadius: height / 2,
        backgroundColor: theme.surfaceRaised,
      }}
    />
  );
}

function TitleLine({ chat }: { chat: ConversationPreview }) {
  const theme = useTheme();
  const isUnread = chat.unreadCount > 0;
  return (
    <View style={styles.line}>
      <View style={styles.title}>
        {chat.title ? (
          <Text
            numberOfLines={1}
            style={[
              typeStyles.chatName,
              styles.name,
              { color: theme.textPrimary },
            ]}
          >
            {chat.title}
          </Text>
        ) : (
          <View style={styles.nameToCome}>
            <ToCome width={120} height={12} />
          </View>
        )}
        {chat.kind === 'direct' && (
          <VerifiedBadge userId={chat.peerUserId} size={15} />
        )}
      </View>
      {chat.lastMessageAt && (
        <Text
          style={[
            styles.time,
            isUnread
              ? { color: theme.brand, fontWeight: typography.weightBold }
              : { color: theme.textSecondary },
          ]}
        >
          {formatListTime(chat.lastMessageAt)}
        </Text>
      )}
    </View>
  );
}

type PreviewProps = {
  chat: ConversationPreview;
  /** Who writes in it right now. */
  typing: string | null;
};

function PreviewLine({ chat, typing }: PreviewProps) {
  const theme = useTheme();
  // The unread badge takes the pin's place, so a pinned chat shows its pin again once it is read.
  // The sign for muted stands beside either.
  const isUnread = chat.unreadCount > 0;
  return (
    <View style={styles.line}>
      {typing ? (
        <Text
          numberOfLines={1}
          style={[styles.preview, styles.fill, { color: theme.brand }]}
        >
          {typing}
        </Text>
      ) : (
        <LastMessage chat={chat} />
      )}
      {isMuted(chat) && (
        <Icon name="notifications-off" size={15} color={theme.textTertiary} />
      )}
      {isUnread ? (
        <Badge value={chat.unreadCount} />
      ) : (
        chat.pinnedAt && (
          <Icon name="pin" size={15} color={theme.textTertiary} />
        )
      )}
    </View>
  );
}

/** More than any screen is wide. */
const LONGEST = 200;
/**
 * Cut before the spaces are joined, so the pattern runs over 200 characters at most, however long
 * the message is. Line breaks become single spaces.
 */
const oneLine = (text: string) => text.slice(0, LONGEST).replace(/\s+/g, ' ');

function textOf(chat: ConversationPreview, t: Translate): string {
  // A draft goes before the last message, and also shows in a chat that has no message yet.
  const draft = draftLabel(chat);
  if (draft) return labelled(t('chats', 'draftPrefix'), draft);
  return chat.lastMessageAt ? previewLabel(chat) : t('chats', 'noMessages');
}

/** How far it has come, and what it is. */
const LastMessageMarks = ({ chat }: { chat: ConversationPreview }) => (
  <>
    {chat.isLastOwn &&
      chat.lastSyncStatus &&
      chat.lastMessageType !== 'system' && (
        <LastMessageTick status={chat.lastSyncStatus} />
      )}
    <PreviewTypeIcon preview={chat} />
  </>
);

/** Of a new phone, which hasn't fetched everything. */
function useIsTextToCome(chat: ConversationPreview): boolean {
  // A failed first catch-up counts as not fetched, so a chat without messages isn't called empty
  // when that isn't known.
  const isFetched = useChatListStore(
    ({ firstCatchUp }) => firstCatchUp === 'done',
  );
  const areKeysComing = useFirstCatchUp((state) => state.areKeysComing);
  // Stands after both hooks, which have to run in each render. A draft is on this phone already,
  // so nothing has to be waited for.
  if (draftLabel(chat)) return false;
  // With a last message, only a text that is still locked while keys are coming is waited for.
  // Without one, the chat waits until the first catch-up is done.
  return chat.lastMessageAt
    ? areKeysComing && chat.lastMessageType === 'text' && chat.lastContentLocked
    : !isFetched;
}

function LastMessage({ chat }: { chat: ConversationPreview }) {
  const theme = useTheme();
  const { t } = useTranslation();
  // After a failure the place stays empty: a bar would promise text that isn't on its way.
  const firstCatchUp = useChatListStore((state) => state.firstCatchUp);
  // No hook may follow this return, or their number would change once the text arrives.
  if (useIsTextToCome(chat))
    return (
      <View style={[styles.fill, styles.textToCome]}>
        {firstCatchUp !== 'failed' && <ToCome width="70%" height={12} />}
      </View>
    );
  // Split before it is cut, so the 200 characters count for the text alone; the spoken line is cut
  // with the name included.
  const [name, text] = partsOf(textOf(chat, t));
  const draft = draftLabel(chat);
  // A draft's colour wins over unread: with three unread messages and a draft, the line is still
  // drawn in the danger colour and without the heavier weight.
  const look = draft
    ? { color: theme.danger }
    : chat.unreadCount > 0
      ? { color: theme.textPrimary, fontWeight: typography.weightSemibold }
      : { color: theme.textSecondary };
  return (
    <View style={[styles.fill, styles.message]}>
      {/* Beside it, the marks of the message before would say that it has gone out. */}
      {!draft && <LastMessageMarks chat={chat} />}
      {/* In one text with it, a browser would cut off the other's beginning. */}
      {name !== '' && (
        <View style={styles.writer}>
          <Text numberOfLines={1} style={[styles.preview, look]}>
            {name}
          </Text>
          <Text style={[styles.preview, styles.colon, look]}>:</Text>
        </View>
      )}
      <Text numberOfLines={1} style={[styles.preview, look]}>
        {shownText(oneLine(text))}
      </Text>
    </View>
  );
}

/**
 * The bars take the height of the text they stand for, so nothing jumps when it comes: 12 and
 * twice 5 make the name's 22, 12 and twice 4 the preview's 20. The outer and inner side paddings
 * add up to the screen's gutter, which lets the pressed background reach past the content.
 */
const styles = StyleSheet.create({
  place: { ...column, paddingHorizontal: spacing.sm, paddingVertical: 1 },
  row: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: layout.screenGutter - spacing.sm,
    borderRadius: radius.md,
  },
  lines: { flex: 1, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  fill: { flex: 1 },
  title: { flex: 1, flexDirection: 'row', alignItems: 'center' },
  name: { flexShrink: 1, lineHeight: 22 },
  nameToCome: { paddingVertical: 5 },
  textToCome: { paddingVertical: 4 },
  time: { fontSize: typography.sizeXs },
  message: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  writer: { flexDirection: 'row', flexShrink: 0, maxWidth: '50%' },
  colon: { flexShrink: 0 },
  preview: {
    ...typeStyles.rowSubtitle,
    ...roomForDots,
    flexShrink: 1,
    lineHeight: 20,
  },
});
