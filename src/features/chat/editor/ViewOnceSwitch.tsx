import { StyleSheet } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { ViewOnceIcon } from '../bubbles/ViewOnceIcon';

type Props = { isOn: boolean; onChange: (isOn: boolean) => void };

/** Stands at the end of a caption. */
export function ViewOnceSwitch({ isOn, onChange }: Props) {
  const { t } = useTranslation();
  return (
    <Pressable
      role="switch"
      aria-checked={isOn}
      aria-label={t('bubble', 'viewOnce')}
      reach={2}
      onPress={() => {
        haptics.selection();
        onChange(!isOn);
      }}
      style={[styles.switch, isOn && styles.on]}
    >
      <ViewOnceIcon size={28} color={isOn ? '#14151A' : '#FFFFFF'} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  switch: {
    width: 40,
    height: 40,
    margin: 2,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
  },
  on: { backgroundColor: '#FFFFFF' },
});
