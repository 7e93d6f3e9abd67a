import {
  type AccessibilityActionEvent,
  Platform,
  StyleSheet,
  type ViewStyle,
} from 'react-native';

import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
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
/** Nobody can hold down an action of a screen reader. */
const LONG_STEP = 0.1;

const WAYS = [
  { key: 'ArrowLeft', action: 'moveLeft', x: -1, y: 0 },
  { key: 'ArrowRight', action: 'moveRight', x: 1, y: 0 },
  { key: 'ArrowUp', action: 'moveUp', x: 0, y: -1 },
  { key: 'ArrowDown', action: 'moveDown', x: 0, y: 1 },
] as const;

/** Where words or an emoji can be taken hold of. */
export function OverlayHandle({ handle, value, onTouch, onNudge }: Props) {
  const { t } = useTranslation();
  function go(way: (typeof WAYS)[number], step: number): void {
    onTouch();
    onNudge({ x: way.x * step, y: way.y * step });
  }
  // Only browsers have this event on a view.
  const keys = {
    onKeyDown(event: KeyboardEvent) {
      const way = WAYS.find(({ key }) => key === event.key);
      if (!way) return;
      event.preventDefault();
      go(way, STEP);
    },
  };
  return (
    <Pressable
      // Not a button, which this emoji may also be in the row of them.
      role="group"
      aria-label={value}
      onPressIn={onTouch}
      onPress={onTouch}
      accessibilityActions={WAYS.map(({ action }) => ({
        name: action,
        label: t('updates', action),
      }))}
      onAccessibilityAction={({ nativeEvent }: AccessibilityActionEvent) => {
        const way = WAYS.find(
          ({ action }) => action === nativeEvent.actionName,
        );
        if (way) go(way, LONG_STEP);
      }}
      style={[styles.handle, handle, draggable]}
      {...keys}
    />
  );
}

const draggable =
  Platform.OS === 'web' && ({ cursor: 'grab' } as unknown as ViewStyle);

const styles = StyleSheet.create({ handle: { position: 'absolute' } });
