import { useState, type Ref } from 'react';
import {
  Platform,
  StyleSheet,
  TextInput,
  type TextInputProps,
} from 'react-native';

import { noOutline } from '../../../components/noOutline';
import { useChatTextScale } from '../../../theme/appearanceStore';
import { useTheme } from '../../../theme/ThemeProvider';
import { CUSTOM_EMOJI_FONT, hasTypedCustomEmoji } from '../emoji/customEmoji';
import { textAlignOf } from '../text/textDirection';

type Props = TextInputProps & { ref?: Ref<TextInput>; value: string };

const FONT_SIZE = 16;
const LINE_HEIGHT = 22;

/** A phone's field grows with its text and begins on its side by itself. */
const fitting = (text: string): object | false =>
  Platform.OS === 'web' && {
    fieldSizing: 'content',
    textAlign: textAlignOf(text),
  };

/** A message in the making, in the size in which it is going to be read. */
export function MessageField({ style, value, ...field }: Props) {
  const theme = useTheme();
  const scale = useChatTextScale();
  // One goes on behind words that are there already.
  const [cursor, setCursor] = useState<TextInputProps['selection']>(
    value === '' ? undefined : { start: value.length },
  );
  return (
    <TextInput
      multiline
      value={value}
      selection={cursor}
      onSelectionChange={() => setCursor(undefined)}
      selectionColor={theme.brand}
      underlineColorAndroid="transparent"
      {...field}
      style={[
        fitting(value),
        styles.field,
        {
          color: theme.textPrimary,
          fontSize: Math.round(FONT_SIZE * scale),
          lineHeight: Math.round(LINE_HEIGHT * scale),
          fontFamily: hasTypedCustomEmoji(value)
            ? CUSTOM_EMOJI_FONT
            : undefined,
        },
        style,
      ]}
    />
  );
}

const styles = StyleSheet.create({
  field: { textAlignVertical: 'top', ...noOutline },
});
