import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';

import { useStableCallback } from '../../../components/useStableCallback';
import type { Attachment } from '../../../database/records';
import { deskKeyboard } from '../../../platform/deskKeyboard';
import { isSeenFirst } from '../bubbles/showTapped';
import { useIsOpened } from '../openChat/afterOpening';
import { MediaActions } from './MediaActions';
import { MediaPage } from './MediaPage';
import { useChatMedia } from './useChatMedia';
import { useFingers } from './useFingers';
import type { PageFile } from './usePageFile';
import { usePaging } from './usePaging';
import { useZoom } from './useZoom';
import { ViewerHeader } from './ViewerHeader';

type Props = {
  /** The photo or video that was tapped. */
  tapped: Attachment;
  onClose: () => void;
};

/** The photos and videos of a chat, one to a page. */
export function MediaPager({ tapped, onClose }: Props) {
  const window = useWindowDimensions();
  const [measured, setMeasured] = useState<typeof window | null>(null);
  const page = measured ?? window;
  const media = useChatMedia(tapped);
  const { current, place } = media;
  const isOpened = useIsOpened();
  const [isBare, setIsBare] = useState(false);
  const [file, setFile] = useState<PageFile | null>(null);

  const showControls = useCallback(
    (areShown: boolean) => setIsBare(!areShown),
    [],
  );

  const isPhoto = current?.mimeType.startsWith('image/') ?? false;
  const zoom = useZoom(page, isPhoto);
  const paging = usePaging({
    page,
    range: media.range,
    onTurn: media.turnTo,
    onLeave: onClose,
  });
  const fingers = useFingers(zoom, paging, () => {
    // A video has controls of its own, and this follows them.
    if (isPhoto) setIsBare(!isBare);
  });
  const turnBy = useStableCallback((sideways: -1 | 1) => {
    if (paging.turnBy(sideways)) zoom.showWhole();
  });
  useEffect(() => deskKeyboard.onArrow(turnBy), [turnBy]);
  useEffect(() => {
    if (!current) onClose();
  }, [current, onClose]);

  const { first, last } = media.range;
  const count = last - first + 1;
  const { pull } = paging;
  const ground = useAnimatedStyle(() => ({
    opacity: Math.max(0, 1 - (1.5 * Math.abs(pull.get())) / page.height),
  }));

  return (
    <View
      style={StyleSheet.absoluteFill}
      onLayout={({ nativeEvent: { layout } }) => {
        const { width, height } = layout;
        if (width !== page.width || height !== page.height)
          setMeasured({ ...window, width, height });
      }}
    >
      <Animated.View style={[StyleSheet.absoluteFill, styles.ground, ground]} />
      <GestureDetector gesture={fingers} touchAction="none">
        <View style={styles.pages}>
          {[place - 1, place, place + 1].map((at) => {
            const item = media.itemAt(at);
            return (
              item && (
                <MediaPage
                  key={at}
                  place={at}
                  item={item}
                  known={item.id === tapped.id ? tapped : null}
                  isCurrent={at === place}
                  page={page}
                  paging={paging}
                  zoom={zoom}
                  onFile={setFile}
                  onControlsChange={showControls}
                />
              )
            );
          })}
        </View>
      </GestureDetector>
      {(isOpened || (isPhoto && isSeenFirst)) && (
        <ViewerHeader
          isHidden={isBare}
          pull={pull}
          count={count > 1 ? `${place - first + 1} / ${count}` : undefined}
          onClose={onClose}
        >
          {file && <MediaActions {...file} />}
        </ViewerHeader>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  ground: { backgroundColor: '#000000' },
  pages: { flex: 1, overflow: 'hidden' },
});
