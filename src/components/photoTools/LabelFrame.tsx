import { StyleSheet, View } from 'react-native';

import { useTranslation } from '../../i18n';
import { Icon } from '../Icon';
import { Pressable } from '../Pressable';

/** Of the frame, around the words. */
export const FRAME_EDGE = 8;
export const REMOVE_SIZE = 24;

/** Around what was touched last. */
export const LabelFrame = () => <View style={styles.frame} />;

export function RemoveLabel({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation();
  return (
    <Pressable
      aria-label={t('sheets', 'removeThis')}
      reach={8}
      onPress={onPress}
      style={styles.remove}
    >
      <Icon name="close-circle" size={REMOVE_SIZE} color="#FFFFFF" />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  frame: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: -FRAME_EDGE,
    right: -FRAME_EDGE,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: 'rgba(255,255,255,0.8)',
    boxShadow: [
      { offsetX: 0, offsetY: 0, blurRadius: 2, color: 'rgba(0,0,0,0.6)' },
    ],
  },
  remove: {
    borderRadius: REMOVE_SIZE / 2,
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
});
