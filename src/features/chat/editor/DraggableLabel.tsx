import { useState } from 'react';
import { Platform, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import {
  FRAME_EDGE,
  LabelFrame,
  REMOVE_SIZE,
  RemoveLabel,
} from '../../../components/photoTools/LabelFrame';
import {
  LABEL_LINE,
  labelLook,
} from '../../../components/photoTools/labelLook';
import { tellsLines } from '../../../components/photoTools/textLines';
import { isRtlText } from '../../../messages/textDirection';
import type { ImageSize } from '../../../platform/imageEditor.types';
import { type Label, type LabelLayout, placeInside } from './drawing';
import type { LabelPinch } from './useLabelPinch';

type Props = {
  label: Label;
  sheet: ImageSize;
  /** Of the sheet, in points of the screen. */
  unit: number;
  isActive: boolean;
  pinch: LabelPinch['gesture'];
  pinched: LabelPinch['pinched'];
  /** A finger came onto it, or has left it. */
  onHold: (isHeld: boolean) => void;
  onChange: (change: Partial<Label>) => void;
  /** It was tapped a second time. */
  onEdit: () => void;
  onRemove: () => void;
  onLayout: (layout: LabelLayout) => void;
};

/** Less is a tap. */
const DRAG = 4;

/** Words on the photo: dragged by one finger, made larger by two. */
export function DraggableLabel({
  label,
  sheet,
  unit,
  isActive,
  pinch,
  pinched,
  onHold,
  onChange,
  onEdit,
  onRemove,
  onLayout,
}: Props) {
  const { id, text, color, scale, x, y } = label;
  // Where a text breaks, its box is wider than what it fills.
  const [filled, setFilled] = useState({ text: '', width: 0 });
  const layout = useSharedValue({ width: 0, height: 0 });
  const place = useSharedValue({ x, y });
  const start = useSharedValue({ x, y });
  const wasActive = useSharedValue(false);

  function note(lines: string[], longest: number): void {
    const width = Math.ceil(longest) + 1;
    const height = lines.length * LABEL_LINE;
    setFilled({ text, width });
    layout.set({ width, height });
    onLayout({ lines, width, height });
    if (height * scaleNow() <= sheet.height) return;
    const smaller = { scale: sheet.height / height };
    pinched.set({ id, ...smaller });
    onChange(smaller);
  }
  const scaleNow = () => {
    'worklet';
    return pinched.get().id === id ? pinched.get().scale : scale;
  };
  const move = (by: { translationX: number; translationY: number }) => {
    'worklet';
    const to = {
      x: start.get().x + by.translationX / unit,
      y: start.get().y + by.translationY / unit,
    };
    place.set(placeInside(to, layout.get(), scaleNow(), sheet));
  };

  const drag = Gesture.Pan()
    .minDistance(0)
    .simultaneousWithExternalGesture(pinch)
    .onBegin(() => {
      start.set(place.get());
      wasActive.set(isActive);
      scheduleOnRN(onHold, true);
    })
    .onStart(move)
    .onUpdate(move)
    .onEnd(move)
    .onFinalize(({ translationX, translationY }) => {
      scheduleOnRN(onHold, false);
      if (Math.hypot(translationX, translationY) >= DRAG)
        scheduleOnRN(onChange, place.get());
      else if (wasActive.get()) scheduleOnRN(onEdit);
    });
  const placed = useAnimatedStyle(() => {
    const now = scaleNow();
    const inside = placeInside(place.get(), layout.get(), now, sheet);
    return {
      transform: [
        { translateX: inside.x },
        { translateY: inside.y },
        { scale: now },
      ],
    };
  });
  // Always as large, and never beyond the photo's edges.
  const cornered = useAnimatedStyle(() => {
    const now = scaleNow();
    const { width, height } = layout.get();
    const inside = placeInside(place.get(), layout.get(), now, sheet);
    const right = inside.x + (width / 2 + FRAME_EDGE) * now;
    const top = inside.y - (height / 2) * now;
    const [farthest, highest] = [
      (sheet.width - REMOVE_SIZE) / 2,
      (REMOVE_SIZE - sheet.height) / 2,
    ];
    return {
      transform: [
        { translateX: Math.min(0, farthest - right) / now },
        { translateY: Math.max(0, highest - top) / now },
        { scale: 1 / now },
      ],
    };
  });

  return (
    <Animated.View style={[styles.sheet, placed]}>
      <View>
        <GestureDetector gesture={drag} touchAction="none">
          <View
            style={[
              filled.text === text
                ? { width: filled.width }
                : { maxWidth: Math.min(WIDEST, sheet.width - 40) },
              draggable,
            ]}
          >
            {isActive && <LabelFrame />}
            <Text
              {...tellsLines(note)}
              allowFontScaling={false}
              style={[
                labelLook,
                { color, writingDirection: isRtlText(text) ? 'rtl' : 'ltr' },
              ]}
            >
              {text}
            </Text>
          </View>
        </GestureDetector>
        {isActive && (
          <Animated.View style={[styles.corner, cornered]}>
            <RemoveLabel onPress={onRemove} />
          </Animated.View>
        )}
      </View>
    </Animated.View>
  );
}

/** As wide as the field in which they are typed. */
const WIDEST = 420;

const draggable =
  Platform.OS === 'web' &&
  ({ cursor: 'grab', userSelect: 'none' } as unknown as ViewStyle);

const styles = StyleSheet.create({
  sheet: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  corner: {
    position: 'absolute',
    top: -REMOVE_SIZE / 2,
    right: -REMOVE_SIZE / 2 - FRAME_EDGE,
  },
});
