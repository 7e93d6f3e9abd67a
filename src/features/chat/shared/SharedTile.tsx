import { memo, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { SharedFile } from '../../../database/dao/attachmentsDao';
import type { Attachment } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import {
  ensureAttachmentCached,
  useAttachmentAddress,
} from '../../../media/attachmentCache';
import { getAttachmentOfMessage } from '../../../media/attachmentStore';
import { isQuicklyDrawn } from '../../../media/undrawn';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius } from '../../../theme/tokens';
import { openViewer } from '../bubbles/openViewer';
import { TilePicture } from '../bubbles/TilePicture';

type Props = { file: SharedFile; size: number };

/** A photo, or a still of a video, by its small picture. */
export const SharedTile = memo(function SharedTile({ file, size }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const whole = useWholeRecord(file);
  const isVideo = file.mimeType.startsWith('video/');
  const preview = whole?.thumbnail ?? null;
  // Thousands of whole photos would be too much to decode.
  const photo = useWholePhoto(preview === null && !isVideo ? whole : null);
  return (
    <Pressable
      aria-label={t('groupInfo', isVideo ? 'openVideo' : 'openPhoto')}
      onPress={() => whole && openViewer(whole)}
      style={({ pressed }) => [
        styles.tile,
        { width: size, height: size, backgroundColor: theme.surfaceRaised },
        pressed && styles.pressed,
      ]}
    >
      {preview || photo ? (
        <TilePicture address={photo} preview={preview} isPreviewSharp />
      ) : (
        whole && (
          <Icon
            name={isVideo ? 'videocam-outline' : 'image-outline'}
            size={28}
            color={theme.textTertiary}
          />
        )
      )}
      {isVideo && (
        <View style={styles.play}>
          <Icon name="play" size={18} color="#FFFFFF" />
        </View>
      )}
    </Pressable>
  );
});

/** Null until it is read: lists know only what they sort by. */
function useWholeRecord({ messageId }: SharedFile): Attachment | null {
  const [whole, setWhole] = useState<Attachment | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void getAttachmentOfMessage(messageId).then((found) => {
      if (isCurrent) setWhole(found);
    });
    return () => {
      isCurrent = false;
    };
  }, [messageId]);
  return whole;
}

/** Where the photo itself can be drawn from, if it is here and not too large. */
function useWholePhoto(photo: Attachment | null): string | null {
  const address = useAttachmentAddress(photo);
  const [drawable, setDrawable] = useState<Attachment | null>(null);
  useEffect(() => {
    if (!photo?.localUri) return;
    let isCurrent = true;
    void ensureAttachmentCached(photo).then(async (uri) => {
      const isQuick = uri !== null && (await isQuicklyDrawn(uri));
      if (isCurrent && isQuick) setDrawable(photo);
    });
    return () => {
      isCurrent = false;
    };
  }, [photo]);
  return photo === drawable ? address : null;
}

const styles = StyleSheet.create({
  tile: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: radius.sm,
  },
  pressed: { opacity: 0.75 },
  play: {
    position: 'absolute',
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    paddingStart: 2,
    borderRadius: 17,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
});
