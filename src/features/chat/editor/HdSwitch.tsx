import { StyleSheet, Text } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';

type Props = {
  isOn: boolean;
  onToggle: () => void;
  /** Of the badge, and of its letters while it is filled. */
  color: string;
  ground: string;
};

export function HdSwitch({ isOn, onToggle, color, ground }: Props) {
  const { t } = useTranslation();
  return (
    <Pressable
      role="switch"
      aria-checked={isOn}
      aria-label={t('gallery', 'hdQuality')}
      reach={10}
      onPress={onToggle}
      style={[
        styles.badge,
        { borderColor: color },
        isOn && { backgroundColor: color },
      ]}
    >
      <Text style={[styles.letters, { color: isOn ? ground : color }]}>HD</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  badge: {
    paddingVertical: 3,
    paddingHorizontal: 7,
    borderWidth: 1.5,
    borderRadius: 7,
  },
  letters: { fontSize: 12, fontWeight: '800' },
});
