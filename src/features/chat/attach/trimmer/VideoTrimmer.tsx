import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSharedValue } from 'react-native-reanimated';

import { DarkWindow } from '../../../../components/DarkWindow';
import { Icon } from '../../../../components/Icon';
import { IconButton } from '../../../../components/IconButton';
import { LiveRegion } from '../../../../components/LiveRegion';
import { Pressable } from '../../../../components/Pressable';
import { useTranslation } from '../../../../i18n';
import type { PickedMedia } from '../../../../platform/imagePicker.types';
import { video as videos } from '../../../../platform/video';
import { videoCutter } from '../../../../platform/videoCutter';
import { WHOLE_VIDEO_MS } from '../../../../platform/videoCutter.types';
import { radius, spacing } from '../../../../theme/tokens';
import { TilePicture } from '../../bubbles/TilePicture';
import { SendPreviewBar } from '../../writing/SendPreviewBar';
import { useCaption } from '../../writing/useCaption';
import type { ReadyToSend } from '../picked';
import { BottomShade, TopShade } from '../Shades';
import { useThumbnails } from '../useThumbnails';
import { TrimLength } from './TrimLength';
import { TrimTrack } from './TrimTrack';
import { isWhole, SHORTEST_MS, type TrimWindow } from './trimWindow';
import { useCutting } from './useCutting';
import { useTrimPlayer } from './useTrimPlayer';

type Props = {
  video: PickedMedia;
  recipientLabel: string;
  onCancel: () => void;
  /** The picked video, or a new one with what is kept of it. */
  onSend: (ready: ReadyToSend) => void;
};

/** One video before it is sent, over the whole screen. */
export function VideoTrimmer({
  video: picked,
  recipientLabel,
  onCancel,
  onSend,
}: Props) {
  const { t } = useTranslation();
  const { uri, byteSize } = picked;
  const durationMs = picked.durationMs ?? 0;
  const canTrim = videoCutter.isSupported && durationMs > SHORTEST_MS;

  const [isMuted, setIsMuted] = useState(false);
  const { bar, beforeSending } = useCaption();
  const thumbnail = useThumbnails([picked])[uri] ?? null;
  const edges = useSharedValue<TrimWindow>({ start: 0, end: durationMs });
  const player = useTrimPlayer({ address: uri, durationMs, isMuted });
  const { cut, isBusy, hasFailed } = useCutting(picked);

  // What is written until the video is ready goes along.
  const handOn = (video: PickedMedia) =>
    beforeSending((caption) => onSend({ items: [video], caption }));
  function send() {
    const { start, end } = edges.get();
    const whole = !canTrim || isWhole(edges.get(), durationMs);
    if (whole && !isMuted) return handOn({ ...picked, thumbnail });
    player.pause();
    void cut(
      {
        startMs: whole ? 0 : Math.round(start),
        endMs: whole ? WHOLE_VIDEO_MS : Math.round(end),
        keepSound: !isMuted,
      },
      handOn,
    );
  }

  return (
    <DarkWindow label={t('preview', 'video')} onClose={onCancel}>
      <TilePicture
        address={null}
        preview={thumbnail}
        isPreviewSharp
        fit="contain"
      />
      <videos.View video={player.video} />
      <Pressable
        aria-label={t('viewer', player.isPlaying ? 'pause' : 'play')}
        onPress={player.togglePlay}
        style={[StyleSheet.absoluteFill, styles.centre]}
      >
        {player.isResting && !isBusy && (
          <View style={styles.badge}>
            <Icon name="play" size={34} color="#FFFFFF" />
          </View>
        )}
      </Pressable>
      <TopShade style={styles.top}>
        <View style={styles.row}>
          <IconButton
            variant="glass"
            icon="close"
            label={t('common', 'cancel')}
            onPress={onCancel}
          />
        </View>
        <View style={[styles.choices, isBusy && styles.settled]}>
          {canTrim && (
            <TrimTrack
              uri={uri}
              durationMs={durationMs}
              edges={edges}
              playhead={player.playhead}
              onHold={player.hold}
              onMove={player.show}
              onRelease={player.release}
            />
          )}
          <View style={styles.row}>
            {videoCutter.isSupported && (
              <Pressable
                role="switch"
                aria-checked={isMuted}
                aria-label={t('editor', 'noSound')}
                onPress={() => setIsMuted(!isMuted)}
                reach={4}
                style={[styles.sound, isMuted && styles.muted]}
              >
                <Icon
                  name={isMuted ? 'volume-mute' : 'volume-high'}
                  size={22}
                  color={isMuted ? '#000000' : '#FFFFFF'}
                />
              </Pressable>
            )}
            <TrimLength
              edges={edges}
              durationMs={durationMs}
              byteSize={byteSize}
            />
          </View>
        </View>
        <LiveRegion>
          {hasFailed && (
            <Text style={styles.error}>{t('editor', 'videoFailed')}</Text>
          )}
        </LiveRegion>
      </TopShade>
      <BottomShade />
      <SendPreviewBar
        {...bar}
        recipientLabel={recipientLabel}
        onSend={send}
        sendLabel={t('editor', 'sendVideoTo', { name: recipientLabel })}
        busy={isBusy}
      />
    </DarkWindow>
  );
}

const BADGE = 72;

const styles = StyleSheet.create({
  centre: { alignItems: 'center', justifyContent: 'center' },
  badge: {
    width: BADGE,
    height: BADGE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: BADGE / 2,
    backgroundColor: 'rgba(0,0,0,0.5)',
    pointerEvents: 'none',
  },
  top: { gap: spacing.sm },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
  },
  choices: { gap: spacing.md },
  settled: { opacity: 0.5, pointerEvents: 'none' },
  sound: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  muted: { backgroundColor: '#FFFFFF' },
  error: {
    alignSelf: 'flex-start',
    marginHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radius.md,
    backgroundColor: 'rgba(0,0,0,0.7)',
    color: '#FFB4A8',
    fontSize: 14,
    fontWeight: '600',
  },
});
