/*
 * Draws one page of the viewer for a video: its still at the bottom, and over that a centred layer
 * showing whichever one thing fits the moment. Beside the page in view that is a play icon; on it,
 * checked in this order, a failure text, the progress while there is no address, and at last the
 * player. The player is mounted only while the page is current, so turning away unmounts it and
 * its cleanup closes the video.
 */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon } from '../../../components/Icon';
import { GoneNote, PageNote, PageProgress } from '../../../components/PageNote';
import { useTranslation } from '../../../i18n';
import { TilePicture } from '../bubbles/TilePicture';
import type { PageFile } from './usePageFile';
import { VideoPlayer } from './VideoPlayer';
import { fitted, type Size } from './zoom';

type Props = {
  file: PageFile;
  page: Size;
  isCurrent: boolean;
  onSeekingChange: (isSeeking: boolean) => void;
  onControlsChange: (areShown: boolean) => void;
};

/** A video, over its still: leaving the page ends it. */
export function VideoPage({ file, page, isCurrent, ...controls }: Props) {
  const insets = useSafeAreaInsets();
  const { t } = useTranslation();
  const { attachment, address, isGone, isAskedFor, isFutile } = file;
  if (isGone) return <GoneNote isAskedFor={isAskedFor} />;
  if (!attachment) return null;
  const { id, width, height, thumbnail } = attachment;
  // A missing or zero side gives null: the still is then contained whole instead of cropped to
  // cover its frame.
  const size = width && height ? { width, height } : null;
  return (
    <View style={styles.page}>
      <View style={[styles.still, fitted(size, page)]}>
        <TilePicture
          address={null}
          preview={thumbnail}
          isPreviewSharp={address !== null}
          fit={size ? 'cover' : 'contain'}
        />
      </View>
      <View style={[StyleSheet.absoluteFill, styles.page]}>
        {!isCurrent ? (
          <Icon name="play-circle" size={64} color="#FFFFFF" />
        ) : isFutile ? (
          <PageNote text={t('chat', 'openFileFailed')} />
        ) : address === null ? (
          <PageProgress id={id} />
        ) : (
          <VideoPlayer
            address={address}
            autoPlay
            bottomInset={insets.bottom}
            {...controls}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  // Blurred, it would reach into the pages beside it.
  still: { overflow: 'hidden' },
});
