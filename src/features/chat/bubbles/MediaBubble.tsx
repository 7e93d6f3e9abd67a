import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { formatDuration } from '../../../media/formats';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius } from '../../../theme/tokens';
import { openViewer } from './openViewer';
import { noteText, TileLabel } from './TileLabel';
import { TilePicture } from './TilePicture';
import type { TileSize } from './tileSize';
import { useMediaFile } from './useMediaFile';
import { useTileNote } from './useTileNote';

/** A narrower tile has room for signs, not for words. */
const WIDE = 180;
/** Photos are made smaller than this before they leave, unless in HD. */
const MOST_SENT_PIXELS = 1_600 * 1_600;

type Props = {
  message: Message;
  attachment: Attachment | undefined;
  kind: 'image' | 'video';
  size: TileSize;
  /** Instead of opening it: the message didn't go out. */
  onRetry: (() => void) | undefined;
  onLongPress: () => void;
};

/** A picture, or a video as a still. */
export function MediaBubble({
  message,
  attachment,
  kind,
  size,
  onRetry,
  onLongPress,
}: Props) {
  const theme = useTheme();
  const { address, fetching, fetchNow } = useMediaFile(attachment, kind);
  const isHere = address !== null;
  const preview = attachment?.thumbnail ?? null;
  const [broken, setBroken] = useState<string | null>(null);
  const isBroken = isHere && broken === address;
  const note = useTileNote(message, attachment, {
    isHere,
    isUnreadable: isBroken && preview === null,
    fetching,
  });
  const isVideo = kind === 'video';
  const [wasHere] = useState(Boolean(address ?? attachment?.localUri));
  // Of thirty at once the browser would decode every original.
  const isPreviewEnough =
    isVideo ||
    (message.syncStatus === 'sending' &&
      preview !== null &&
      (attachment?.width ?? 0) * (attachment?.height ?? 0) > MOST_SENT_PIXELS);
  const mustAsk = !isHere && fetching !== 'running';

  return (
    <Pressable
      aria-label={t('bubble', isVideo ? 'openVideo' : 'openImage')}
      accessibilityHint={
        note ? noteText({ note, kind, attachment }) : undefined
      }
      // Until the server has told of the file, there is nothing to open.
      disabled={!attachment && !onRetry}
      onPress={() => {
        if (onRetry) onRetry();
        else if (mustAsk) fetchNow();
        else if (attachment) openViewer(attachment);
      }}
      onLongPress={onLongPress}
      style={[
        styles.tile,
        { height: size.height, backgroundColor: theme.surfaceRaised },
      ]}
    >
      <TilePicture
        address={isPreviewEnough ? null : address}
        preview={preview}
        isPreviewSharp={wasHere || isBroken || (isVideo && isHere)}
        onError={() => setBroken(address)}
      />
      {isVideo && (preview || !note) && note !== 'waitsForTap' && <PlaySign />}
      {note && (
        <TileLabel
          key={note}
          note={note}
          kind={kind}
          attachment={attachment}
          isNarrow={size.width < WIDE}
          isOver={preview !== null || (!isVideo && isHere && !isBroken)}
        />
      )}
      {isVideo && attachment?.durationMs ? (
        <View style={styles.duration}>
          {size.width >= WIDE && (
            <Icon name="videocam" size={13} color="#FFFFFF" />
          )}
          <Text style={styles.time}>
            {formatDuration(attachment.durationMs)}
          </Text>
        </View>
      ) : null}
    </Pressable>
  );
}

const PlaySign = () => (
  <View style={styles.centre}>
    <View style={styles.play}>
      <Icon name="play" size={26} color="#FFFFFF" />
    </View>
  </View>
);

const styles = StyleSheet.create({
  tile: { overflow: 'hidden' },
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  play: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    paddingStart: 3,
    borderRadius: 26,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  duration: {
    position: 'absolute',
    start: 7,
    bottom: 7,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 7,
    paddingVertical: 1,
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  time: { color: '#FFFFFF', fontSize: 11, lineHeight: 15 },
});
