import { useRef } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';

type Shown = {
  /** What a finger that comes down now means. */
  statusId: string | undefined;
  /** Set while somebody writes: then a tap does only this. */
  closeKeyboard: (() => void) | null;
};

type Props = Shown & {
  onHold: (isHeld: boolean) => void;
  onPrevious: () => void;
  onNext: () => void;
};

/** The side where reading begins leads back, the rest of the screen onward. */
export function TapZones({ onPrevious, onNext, ...zone }: Props) {
  const { t } = useTranslation();
  return (
    <View style={[StyleSheet.absoluteFill, styles.zones]}>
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
}

type ZoneProps = Shown & {
  label: string;
  onTap: () => void;
  onHold: (isHeld: boolean) => void;
  style: ViewStyle;
};

function Zone({ label, onTap, onHold, style, ...shown }: ZoneProps) {
  // The status may be over, and the keyboard gone, before the finger is.
  const touched = useRef<Shown>(null);
  return (
    <Pressable
      aria-label={label}
      onPressIn={() => {
        touched.current = shown;
      }}
      onLongPress={() => onHold(true)}
      onPressOut={() => {
        if (!touched.current?.closeKeyboard) onHold(false);
      }}
      onPress={() => {
        const { closeKeyboard, statusId } = touched.current ?? shown;
        touched.current = null;
        if (closeKeyboard) closeKeyboard();
        else if (statusId === shown.statusId) onTap();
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
