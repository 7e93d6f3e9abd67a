import { StyleSheet, View } from 'react-native';

import { Swatches } from '../../../components/photoTools/Swatches';
import {
  ToolButton,
  ToolPlate,
} from '../../../components/photoTools/ToolButton';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { spacing } from '../../../theme/tokens';
import { BRUSHES, chooseColour, usePenStore } from './penStore';

type Props = { canUndo: boolean; onUndo: () => void };

/** Colours and brushes, while one draws. */
export function BrushBar({ canUndo, onUndo }: Props) {
  const { t } = useTranslation();
  const { color, width } = usePenStore();
  return (
    <View style={styles.bar}>
      <Swatches color={color} onChangeColor={chooseColour} />
      <ToolPlate style={styles.brushes}>
        {BRUSHES.map((value) => (
          <Pressable
            key={value}
            aria-label={t('editor', 'brush', { value })}
            aria-selected={value === width}
            onPress={() => usePenStore.setState({ width: value })}
            style={[styles.brush, value === width && styles.current]}
          >
            <View
              style={[
                styles.dot,
                { width: value, height: value, borderRadius: value / 2 },
              ]}
            />
          </Pressable>
        ))}
        {canUndo && (
          <ToolButton
            icon="arrow-undo-outline"
            label={t('editor', 'undo')}
            onPress={onUndo}
          />
        )}
      </ToolPlate>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingBottom: spacing.xs,
    pointerEvents: 'box-none',
  },
  brushes: { flexDirection: 'row' },
  brush: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
  },
  current: { backgroundColor: 'rgba(255,255,255,0.3)' },
  dot: { backgroundColor: '#FFFFFF' },
});
