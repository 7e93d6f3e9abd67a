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
  const address = useAttachmentAddress(whole);
  const isVideo = file.mimeType.startsWith('video/');
  const preview = whole?.thumbnail ?? null;
  // Thousands of whole photos would be too much to decode.
  const photo = preview === null && !isVideo ? address : null;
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
      if (!isCurrent) return;
      setWhole(found);
      // Only the photo itself can be drawn, if it is here.
      if (found?.localUri && found.thumbnail === null)
        void ensureAttachmentCached(found);
    });
    return () => {
      isCurrent = false;
    };
  }, [messageId]);
  return whole;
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
