import { useMemo } from 'react';
import { type StyleProp, Text, type TextStyle } from 'react-native';

import { splitInOneDirection } from '../messages/textDirection';
import { layoutDirection } from '../platform/layoutDirection';

type Props = { text: string; style: StyleProp<TextStyle> };

/** What is read in its own language's direction, and can be selected. */
export function ReadableText({ text, style }: Props) {
  const parts = useMemo(() => splitInOneDirection(text), [text]);
  return parts.map((part, place) => (
    <Text
      key={place}
      selectable
      style={[
        style,
        { textAlign: layoutDirection.textAlignFor(part.isRtl ? 'rtl' : 'ltr') },
      ]}
    >
      {part.text}
    </Text>
  ));
}
