import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { LeftToRight } from '../../components/LeftToRight';
import { parseRichText, type RichTextSegment } from '../../messages/richText';
import {
  splitByDirection,
  withPhoneNumbersInOrder,
} from '../../messages/textDirection';
import { markStyle, partStyle } from '../../messages/textStyles';
import { useChatTextScale } from '../../theme/appearanceStore';
import { radius, spacing } from '../../theme/tokens';
import { withFewAccents } from '../../utils/fewAccents';
import { leftToRight } from '../../utils/leftToRight';
import { markdownToChat } from './aiService';

type Props = { text: string; color: string };

/** Words with the marks of a chat. They can be selected. */
export function EntryText({ text, color }: Props) {
  const scale = useChatTextScale();
  return splitByDirection(text).map((part, place) => (
    <Text key={place} selectable style={[partStyle(part, scale), { color }]}>
      {parseRichText(part.text).map((segment, index) => (
        <Segment key={index} segment={segment} scale={scale} />
      ))}
    </Text>
  ));
}

function Segment(props: { segment: RichTextSegment; scale: number }) {
  const { segment, scale } = props;
  switch (segment.kind) {
    case 'link':
      return <Text style={styles.link}>{withFewAccents(segment.text)}</Text>;
    case 'mention':
      return leftToRight(segment.text);
    case 'text': {
      const words = withPhoneNumbersInOrder(withFewAccents(segment.text));
      return segment.mark ? (
        <Text style={markStyle(segment.mark, scale)}>{words}</Text>
      ) : (
        words
      );
    }
  }
}

/** A line that begins or ends a program's text. */
const FENCE = /^[^\S\n]*```[^`\n]*(?:\n|$)/m;

/** What the assistant says, in its own marks. */
export function AnswerText({
  text,
  color,
  ground,
}: Props & { ground: string }) {
  const scale = useChatTextScale();
  return (
    <View style={styles.answer}>
      {text.split(FENCE).map((piece, place) => {
        const isCode = place % 2 === 1;
        const words = isCode ? piece.trimEnd() : piece.trim();
        if (!words) return <Fragment key={place} />;
        if (!isCode)
          return (
            <View key={place}>
              <EntryText text={markdownToChat(words)} color={color} />
            </View>
          );
        return (
          <LeftToRight
            key={place}
            style={[styles.code, { backgroundColor: ground }]}
          >
            <Text
              selectable
              style={[
                partStyle({ isRtl: false }, scale),
                markStyle('code', scale),
                // In here left is left, on a phone in Arabic as well.
                { color, textAlign: 'left' },
              ]}
            >
              {words}
            </Text>
          </LeftToRight>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  link: { textDecorationLine: 'underline' },
  answer: { gap: spacing.sm },
  code: { padding: spacing.sm, borderRadius: radius.sm },
});
