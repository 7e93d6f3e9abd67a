import { StyleSheet, View } from 'react-native';

import { useTranslation } from '../../i18n';
import { Pressable } from '../Pressable';
import { ToolStrip } from './ToolStrip';

const COLOURS = [
  '#FFFFFF',
  '#000000',
  '#FF3B5C',
  '#FFD400',
  '#2FD566',
  '#2D9CFF',
  '#B14CFF',
];

export type Colouring = {
  color: string;
  onChangeColor: (color: string) => void;
};

/** The colours to draw and write with. */
export function Swatches({ color, onChangeColor }: Colouring) {
  const { t } = useTranslation();
  return (
    <ToolStrip>
      {COLOURS.map((value) => (
        <Pressable
          key={value}
          aria-label={t('editor', 'colour', { value })}
          aria-selected={value === color}
          onPress={() => onChangeColor(value)}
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
    </ToolStrip>
  );
}

const styles = StyleSheet.create({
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
