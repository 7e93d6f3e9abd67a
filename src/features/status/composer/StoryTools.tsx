import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';

import {
  ToolButton,
  ToolPlate,
} from '../../../components/photoTools/ToolButton';
import { useTranslation } from '../../../i18n';

export const TEXT_SIZES = ['smallText', 'mediumText', 'largeText'] as const;
export type TextSize = (typeof TEXT_SIZES)[number];

type Props = {
  /** False for a video. */
  isPhoto: boolean;
  textSize: TextSize;
  onTextSize: (size: TextSize) => void;
  /** No more of them fit on. */
  isFull: boolean;
  isEmpty: boolean;
  isEmojiOpen: boolean;
  onWrite: () => void;
  onEmoji: () => void;
  onCrop: () => void;
  onTurn: () => void;
  onClear: () => void;
};

/** On a lower screen they would stand behind what lies at its lower end. */
const TALL = 480;

const LETTER = { smallText: 15, mediumText: 20, largeText: 26 };

export function StoryTools({ isPhoto, textSize, isFull, ...props }: Props) {
  const { t } = useTranslation();
  const { height } = useWindowDimensions();
  const next =
    TEXT_SIZES[(TEXT_SIZES.indexOf(textSize) + 1) % TEXT_SIZES.length];
  return (
    <ToolPlate style={{ flexDirection: height < TALL ? 'row' : 'column' }}>
      <ToolButton
        icon="text"
        label={t('updates', 'addText')}
        disabled={isFull}
        onPress={props.onWrite}
      />
      <ToolButton
        icon="happy-outline"
        label={t('updates', 'addEmoji')}
        isActive={props.isEmojiOpen}
        onPress={props.onEmoji}
      />
      {isPhoto && (
        <>
          <ToolButton
            icon="crop-outline"
            label={t('editor', 'crop')}
            onPress={props.onCrop}
          />
          <ToolButton
            icon="refresh-outline"
            label={t('editor', 'rotate')}
            onPress={props.onTurn}
          />
          <ToolButton
            icon={
              <View style={styles.letter}>
                <Text
                  aria-hidden
                  allowFontScaling={false}
                  style={[styles.sign, { fontSize: LETTER[textSize] }]}
                >
                  A
                </Text>
              </View>
            }
            label={t('editor', textSize)}
            onPress={() => next && props.onTextSize(next)}
          />
        </>
      )}
      {!props.isEmpty && (
        <ToolButton
          icon="trash-outline"
          label={t('updates', 'removeAdded')}
          onPress={props.onClear}
        />
      )}
    </ToolPlate>
  );
}

const styles = StyleSheet.create({
  letter: {
    minWidth: 26,
    alignItems: 'center',
    borderBottomWidth: 2,
    borderColor: '#FFFFFF',
  },
  sign: { color: '#FFFFFF', fontWeight: '800', lineHeight: 26 },
});
