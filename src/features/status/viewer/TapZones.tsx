import { memo, useRef } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { keepsFocus } from '../../../components/keepsFocus';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';

type ZoneProps = {
  /** Which status is shown right now. */
  shownId: () => string | undefined;
  /** Set while somebody writes: then a tap does only this. */
  closeKeyboard: (() => void) | null;
  onHold: (isHeld: boolean) => void;
};

type Props = ZoneProps & { onPrevious: () => void; onNext: () => void };

/** The side where reading begins leads back, the rest of the screen onward. */
export const TapZones = memo(function TapZones({
  onPrevious,
  onNext,
  ...zone
}: Props) {
  const { t } = useTranslation();
  return (
    <View {...keepsFocus} style={[StyleSheet.absoluteFill, styles.zones]}>
      <Zone
        {...zone}
        label={t('statusViewer', 'previous')}
        onTap={onPrevious}
        style={styles.previous}
      />
      <Zone
        {...zone}
        label={t('statusViewer', 'next')}
        onTap={onNext}
        style={styles.next}
      />
    </View>
  );
});

function Zone({
  shownId,
  closeKeyboard,
  onHold,
  label,
  onTap,
  style,
}: ZoneProps & { label: string; onTap: () => void; style: ViewStyle }) {
  // The status may be over, and the keyboard gone, before the finger is.
  const touched = useRef<{ id?: string; close: typeof closeKeyboard }>(null);
  return (
    <Pressable
      aria-label={label}
      onPressIn={() => {
        touched.current = { id: shownId(), close: closeKeyboard };
      }}
      onLongPress={() => onHold(true)}
      onPressOut={() => {
        if (!touched.current?.close) onHold(false);
      }}
      onPress={() => {
        const { current } = touched;
        touched.current = null;
        // A screen reader presses without a finger.
        const close = current ? current.close : closeKeyboard;
        if (close) close();
        else if (!current || current.id === shownId()) onTap();
      }}
      style={style}
    />
  );
}

const styles = StyleSheet.create({
  zones: { flexDirection: 'row' },
  previous: { flex: 1, cursor: 'auto' },
  next: { flex: 2, cursor: 'auto' },
});
