import { router } from 'expo-router';
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { mayAutoDownload } from '../../../media/autoDownload';
import { formatDuration } from '../../../media/formats';
import { showToast } from '../../../store/toasts';
import { useViewOnceState, viewOnceKind } from '../../../sync/viewOnce';
import { spacing, typography } from '../../../theme/tokens';
import type { BubbleColors } from './useBubbleColors';
import { ViewOnceIcon } from './ViewOnceIcon';

type Props = {
  message: Message;
  attachment: Attachment | undefined;
  isOwnMessage: boolean;
  colors: BubbleColors;
  /** Instead of opening it: the message didn't go out. */
  onRetry: (() => void) | undefined;
  onLongPress: () => void;
};

/** A photo or a voice message that its recipient can open a single time. */
export function ViewOnceBubble({
  message,
  attachment,
  isOwnMessage,
  colors,
  onRetry,
  onLongPress,
}: Props) {
  const { openedAt, peerOpenedAt } = useViewOnceState(message, isOwnMessage);
  const isOpened = (isOwnMessage ? peerOpenedAt : openedAt) !== null;
  const isReady = Boolean(attachment?.storagePath || attachment?.localUri);
  const isExpected = !isOwnMessage && !isOpened;
  const isVoice = viewOnceKind(message.messageType) === 'voice';
  useFetchAhead(isExpected ? attachment : undefined, isVoice);

  const kind = t('preview', isVoice ? 'voiceMessage' : 'photo');
  const length = isVoice && attachment?.durationMs;
  const opened = t('bubble', 'opened');
  const viewOnce = t('bubble', 'viewOnce');
  const isPending = message.syncStatus === 'sending';
  const title = isPending
    ? t('bubble', 'sending')
    : length
      ? `${kind} · ${formatDuration(length)}`
      : kind;
  const hint = isReady ? t('bubble', 'tapViewOnce') : t('bubble', 'onItsWay');

  function open() {
    if (onRetry) onRetry();
    else if (isOwnMessage) showToast(t('bubble', 'onlyRecipient'));
    else if (isOpened)
      showToast(t('bubble', isVoice ? 'alreadyPlayed' : 'alreadyOpened'));
    else if (isReady) router.push(`/(app)/view-once/${message.id}`);
    else showToast(t('bubble', 'stillOnWay'));
  }

  return (
    <Pressable
      aria-label={isOpened ? `${kind}, ${opened}` : `${viewOnce}: ${kind}`}
      accessibilityHint={isOpened ? undefined : `${title}, ${hint}`}
      onPress={open}
      onLongPress={onLongPress}
      style={({ pressed }) => [styles.bubble, pressed && styles.pressed]}
    >
      <ViewOnceIcon size={28} color={isOpened ? colors.quiet : colors.accent} />
      <View style={styles.texts}>
        <Text
          style={[
            styles.title,
            { color: isOpened ? colors.quiet : colors.text },
          ]}
        >
          {isOpened ? opened : title}
        </Text>
        {!isOpened && (
          <Text style={[styles.hint, { color: colors.quiet }]}>
            {isOwnMessage ? viewOnce : hint}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

/** So that it opens at once. */
function useFetchAhead(
  attachment: Attachment | undefined,
  isVoice: boolean,
): void {
  const { id, storagePath } = attachment ?? {};
  useEffect(() => {
    if (!id || !storagePath) return;
    let isCurrent = true;
    const fetch = (may: boolean) => {
      if (may && isCurrent) void ensureAttachmentCached({ id, localUri: null });
    };
    if (isVoice) fetch(true);
    else void mayAutoDownload('photos').then(fetch);
    return () => {
      isCurrent = false;
    };
  }, [id, storagePath, isVoice]);
}

const styles = StyleSheet.create({
  bubble: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm + 2,
    minWidth: 148,
  },
  pressed: { opacity: 0.75 },
  texts: { flexGrow: 1, flexShrink: 1 },
  title: { fontSize: typography.sizeMd, lineHeight: 21, fontWeight: '600' },
  hint: { fontSize: 12, lineHeight: 16 },
});
