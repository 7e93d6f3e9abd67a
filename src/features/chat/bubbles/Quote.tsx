import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { ForeignPicture } from '../../../components/ForeignPicture';
import { Pressable } from '../../../components/Pressable';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { messageSummary } from '../../../messages/messageSummary';
import type { StatusReply } from '../../../messages/statusReply';
import { haptics } from '../../../platform/haptics';
import { serverNow } from '../../../services/serverClock';
import { onStatusesChanged } from '../../../services/statusChanges';
import { getStatusThumbnail } from '../../../services/statusPictures';
import {
  radius,
  roomForHooks,
  roomForLetters,
  spacing,
  typography,
} from '../../../theme/tokens';
import { shownPreview } from '../text/shownText';
import { WIDEST } from '../../../messages/textStyles';
import type { BubbleColors } from './useBubbleColors';

type BlockProps = {
  title: string;
  text: string;
  colors: BubbleColors;
  picture?: ReactNode;
};

/** What it is in says the same to screen readers. */
const QuoteBlock = ({ title, text, colors, picture }: BlockProps) => (
  <View
    style={[
      styles.block,
      picture !== undefined && styles.besidePicture,
      { backgroundColor: colors.inset },
    ]}
  >
    <View style={[styles.bar, { backgroundColor: colors.accent }]} />
    <Text numberOfLines={1} style={[styles.title, { color: colors.accent }]}>
      {title}
    </Text>
    <Text numberOfLines={2} style={[styles.text, { color: colors.quiet }]}>
      {shownPreview(text)}
    </Text>
    {picture}
  </View>
);

type ReplyProps = {
  message: Message;
  senderName: string | null;
  colors: BubbleColors;
  onPress: (messageId: string) => void;
  onLongPress?: () => void;
};

/** The message that another one answers. */
export const ReplyQuote = ({
  message,
  senderName,
  colors,
  onPress,
  onLongPress,
}: ReplyProps) => (
  <Pressable
    aria-label={[
      t('chat', 'replyingTo', { name: senderName || t('bubble', 'aMessage') }),
      messageSummary(message),
    ].join(', ')}
    onPress={() => {
      haptics.selection();
      onPress(message.id);
    }}
    onLongPress={onLongPress}
  >
    <QuoteBlock
      title={senderName || t('chat', 'message')}
      text={messageSummary(message)}
      colors={colors}
    />
  </Pressable>
);

type StatusProps = {
  reply: StatusReply;
  /** When the message was written. */
  repliedAt: string;
  isOwnMessage: boolean;
  colors: BubbleColors;
};

const DAY_MS = 24 * 3_600_000;

/** The status that a message answers. */
export function StatusReplyQuote({
  reply: { kind, statusId, preview },
  repliedAt,
  isOwnMessage,
  colors,
}: StatusProps) {
  // Later there is no status left. Only then does the picture get no room.
  const mayBeThere = useMemo(
    () => Date.parse(repliedAt) + DAY_MS > serverNow().getTime(),
    [repliedAt],
  );
  return (
    <QuoteBlock
      title={t('bubble', isOwnMessage ? 'status' : 'youStatus')}
      text={preview}
      colors={colors}
      picture={
        kind === 'image' && statusId !== null && mayBeThere ? (
          <StatusPicture key={statusId} statusId={statusId} />
        ) : undefined
      }
    />
  );
}

function StatusPicture({ statusId }: { statusId: string }) {
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    let isShown = true;
    const ask = async () => {
      const link = await getStatusThumbnail(statusId);
      if (isShown) setAddress(link);
    };
    void ask();
    // It may be deleted meanwhile, or come only now that there is a network.
    const stop = onStatusesChanged(() => void ask());
    return () => {
      isShown = false;
      stop();
    };
  }, [statusId]);
  return (
    <View style={styles.picture}>
      {address && <ForeignPicture address={address} fit="cover" />}
    </View>
  );
}

const BAR = 3;
const PICTURE = { width: 44, height: 56 };

const styles = StyleSheet.create({
  block: {
    minWidth: 120,
    maxWidth: WIDEST,
    paddingStart: spacing.sm + BAR,
    paddingEnd: spacing.sm,
    paddingVertical: 5,
    marginBottom: spacing.xs,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  besidePicture: {
    minHeight: PICTURE.height,
    paddingEnd: PICTURE.width + spacing.sm,
    justifyContent: 'center',
  },
  picture: {
    position: 'absolute',
    end: 0,
    top: 0,
    bottom: 0,
    width: PICTURE.width,
  },
  bar: { position: 'absolute', start: 0, top: 0, bottom: 0, width: BAR },
  title: {
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '700',
    ...roomForLetters,
  },
  text: { fontSize: typography.sizeSm, lineHeight: 19, ...roomForHooks },
});
