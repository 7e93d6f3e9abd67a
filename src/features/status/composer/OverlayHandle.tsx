import { Platform, StyleSheet, type ViewStyle } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import type { Handle } from './handles';

type Props = {
  handle: Handle;
  /** What lies below it. */
  value: string;
  onTouch: () => void;
  onNudge: (by: { x: number; y: number }) => void;
};

/** Of the photo's area, for one press of an arrow key. */
const STEP = 0.02;

const WAYS: Record<string, { x: number; y: number }> = {
  ArrowLeft: { x: -STEP, y: 0 },
  ArrowRight: { x: STEP, y: 0 },
  ArrowUp: { x: 0, y: -STEP },
  ArrowDown: { x: 0, y: STEP },
};

/** Where words or an emoji can be taken hold of. */
export function OverlayHandle({ handle, value, onTouch, onNudge }: Props) {
  // Only browsers have this event on a view.
  const keys = {
    onKeyDown(event: KeyboardEvent) {
      const by = WAYS[event.key];
      if (!by) return;
      event.preventDefault();
      onTouch();
      onNudge(by);
    },
  };
  return (
    <Pressable
      // Not a button, which this emoji may also be in the row of them.
      role="group"
      aria-label={value}
      onPressIn={onTouch}
      onPress={onTouch}
      style={[styles.handle, handle, draggable]}
      {...keys}
    />
  );
}

const draggable =
  Platform.OS === 'web' && ({ cursor: 'grab' } as unknown as ViewStyle);

const styles = StyleSheet.create({ handle: { position: 'absolute' } });
