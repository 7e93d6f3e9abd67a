import { StyleSheet, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { LeftToRight } from '../../../components/LeftToRight';
import {
  FRAME_EDGE,
  LabelFrame,
  REMOVE_SIZE,
  RemoveLabel,
} from '../../../components/photoTools/LabelFrame';
import type { ImageSize } from '../../../platform/imageEditor.types';
import type { Handle } from './handles';

type Props = {
  /** Measured in the room, like the button's place. */
  handle: Handle;
  room: ImageSize;
  style: ViewStyle | false;
  onRemove: () => void;
};

/** From the edges of the screen. */
const GAP = 8;

/**
 * Around the sticker that was touched last. It stands above the tools: what lies
 * below them can be removed, too.
 */
export function TouchedFrame({ handle, room, style, onRemove }: Props) {
  const { top: inset } = useSafeAreaInsets();
  const right = handle.left + handle.width;
  const corner = {
    left: Math.max(
      GAP,
      Math.min(room.width - GAP - REMOVE_SIZE, right - REMOVE_SIZE / 2),
    ),
    top: Math.max(inset + GAP, handle.top - REMOVE_SIZE / 2),
  };
  return (
    <LeftToRight style={[styles.room, style]}>
      <View
        style={[
          styles.frame,
          handle,
          {
            left: handle.left + FRAME_EDGE,
            width: handle.width - 2 * FRAME_EDGE,
          },
        ]}
      >
        <LabelFrame />
      </View>
      <View style={[styles.corner, corner]}>
        <RemoveLabel onPress={onRemove} />
      </View>
    </LeftToRight>
  );
}

const styles = StyleSheet.create({
  room: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  frame: { position: 'absolute', pointerEvents: 'none' },
  corner: { position: 'absolute' },
});
