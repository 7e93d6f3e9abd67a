import { StyleSheet, useWindowDimensions, View } from 'react-native';

import {
  ToolButton,
  ToolPlate,
} from '../../../components/photoTools/ToolButton';
import { useTranslation } from '../../../i18n';
import { HdSwitch } from './HdSwitch';

type Props = {
  /** Null where the photo's quality can't be chosen. */
  hd: boolean | null;
  onToggleHd: () => void;
  isDrawing: boolean;
  onSave: () => void;
  onTurn: () => void;
  onCrop: () => void;
  onWrite: () => void;
  onDraw: () => void;
};

/** On a lower screen they would stand behind what lies at its lower end. */
const TALL = 480;

export function Tools({ hd, isDrawing, ...on }: Props) {
  const { t } = useTranslation();
  const { height } = useWindowDimensions();
  return (
    <ToolPlate style={{ flexDirection: height < TALL ? 'row' : 'column' }}>
      <ToolButton
        icon="download-outline"
        label={t('editor', 'savePhoto')}
        onPress={on.onSave}
      />
      {hd !== null && (
        <View style={styles.hd}>
          <HdSwitch
            isOn={hd}
            onToggle={on.onToggleHd}
            color="#FFFFFF"
            ground="#000000"
          />
        </View>
      )}
      <ToolButton
        icon="refresh-outline"
        label={t('editor', 'rotate')}
        onPress={on.onTurn}
      />
      <ToolButton
        icon="crop-outline"
        label={t('editor', 'crop')}
        onPress={on.onCrop}
      />
      <ToolButton
        icon="text"
        label={t('editor', 'addText')}
        onPress={on.onWrite}
      />
      <ToolButton
        icon="pencil"
        label={t('editor', 'draw')}
        isActive={isDrawing}
        onPress={on.onDraw}
      />
    </ToolPlate>
  );
}

const styles = StyleSheet.create({
  hd: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
