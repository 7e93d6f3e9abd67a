import { ScrollView, StyleSheet, View } from 'react-native';

import { keepsFocus } from '../../../components/keepsFocus';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { COLOURS, usePenStore } from './penStore';
import { ToolPlate } from './ToolButton';

/** The colours to draw and write with. */
export function Swatches() {
  const { t } = useTranslation();
  const color = usePenStore((pen) => pen.color);
  return (
    <ToolPlate {...keepsFocus} style={styles.plate}>
      <ScrollView
        horizontal
        keyboardShouldPersistTaps="always"
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.row}
      >
        {COLOURS.map((value) => (
          <Pressable
            key={value}
            aria-label={t('editor', 'colour', { value })}
            aria-selected={value === color}
            onPress={() => usePenStore.setState({ color: value })}
            style={styles.touch}
          >
            <View
              style={[
                styles.swatch,
                { backgroundColor: value },
                value === color && styles.current,
              ]}
            />
          </Pressable>
        ))}
      </ScrollView>
    </ToolPlate>
  );
}

const styles = StyleSheet.create({
  plate: { maxWidth: '100%', overflow: 'hidden' },
  row: { paddingHorizontal: 6 },
  touch: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
  },
  swatch: {
    width: 30,
    height: 30,
    borderWidth: 1.5,
    borderRadius: 15,
    borderColor: 'rgba(255,255,255,0.5)',
  },
  current: {
    borderWidth: 4,
    borderColor: '#FFFFFF',
    transform: [{ scale: 1.15 }],
  },
});
