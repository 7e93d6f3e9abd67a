import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useBusy } from '../../../components/useBusy';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { spacing } from '../../../theme/tokens';
import type { PollContent } from '../../productivity/itemContents';
import {
  getPollResult,
  type PollResult,
  voteInPoll,
} from '../../productivity/productivityService';
import { useSight } from '../bubbles/inSight';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { shownPreview } from '../text/shownText';
import { CardBody } from './CardBody';
import { CardText } from './CardText';
import { untilRead } from './untilRead';
import { useLiveItem } from './useLiveItem';

type Props = {
  message: Message;
  poll: PollContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

/** With one more vote, which may be in there already. */
function withVote(poll: PollResult, optionId: string): PollResult {
  const options = poll.options.map((option) => {
    const isChosen =
      option.id === optionId || (poll.allowsMultiple && option.selectedByMe);
    const more = Number(isChosen) - Number(option.selectedByMe);
    return { ...option, selectedByMe: isChosen, votes: option.votes + more };
  });
  const totalVotes = options.reduce((sum, { votes }) => sum + votes, 0);
  return { ...poll, options, totalVotes };
}

/** A question, and how the others have answered it. */
export function PollCard({ message, poll, colors, onLongPress }: Props) {
  const { pollId } = poll;
  const { ref, isInSight } = useSight(message);
  const { item: result, act } = useLiveItem({
    kind: 'poll',
    id: pollId,
    keptWith: message,
    isInSight,
    read: getPollResult,
    everyMs: untilRead,
  });
  const [isBusy, run] = useBusy();
  const options: Pick<PollResult['options'][number], 'id' | 'label'>[] =
    result?.options ?? poll.options;
  // As the server has it: a message may show others' votes under its own question.
  const question = result?.question ?? poll.question;
  const total = result?.totalVotes ?? 0;

  const vote = (optionId: string) =>
    run(async () => {
      if (pollId === null) return;
      haptics.selection();
      await act(
        () => voteInPoll(pollId, optionId),
        (shown) => withVote(shown, optionId),
      ).catch(() => undefined); // The card shows that it came to nothing.
    });

  return (
    <CardBody
      ref={ref}
      icon="stats-chart"
      title={question || t('preview', 'poll')}
      colors={colors}
    >
      <View
        role={result?.allowsMultiple ? 'group' : 'radiogroup'}
        aria-label={question}
        style={styles.options}
      >
        {options.map(({ id, label }, place) => {
          const known = result?.options[place];
          const share = known && total > 0 ? (known.votes * 100) / total : 0;
          return (
            <Option
              key={place}
              label={label}
              share={result && Math.round(share)}
              isChosen={known?.selectedByMe ?? false}
              isOneOfMany={result?.allowsMultiple ?? false}
              disabled={!result || isBusy}
              colors={colors}
              onPress={() => vote(id)}
              onLongPress={onLongPress}
            />
          );
        })}
      </View>
      <Text accessible style={[styles.total, { color: colors.quiet }]}>
        {result &&
          (total === 1
            ? t('cards', 'oneVote')
            : t('cards', 'votes', { count: total }))}
      </Text>
    </CardBody>
  );
}

type OptionProps = {
  label: string;
  /** In percent; null until it is known. */
  share: number | null;
  isChosen: boolean;
  isOneOfMany: boolean;
  disabled: boolean;
  colors: BubbleColors;
  onPress: () => void;
  onLongPress: () => void;
};

function Option({
  label,
  share,
  isChosen,
  isOneOfMany,
  disabled,
  colors,
  onPress,
  onLongPress,
}: OptionProps) {
  const percent = share === null ? '' : `${share}%`;
  return (
    <Pressable
      role={isOneOfMany ? 'checkbox' : 'radio'}
      aria-checked={isChosen}
      aria-label={percent ? `${label}, ${percent}` : label}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [
        styles.option,
        {
          backgroundColor: colors.inset,
          borderColor: isChosen ? colors.text : 'transparent',
        },
        pressed && styles.pressed,
      ]}
    >
      <View
        style={[
          styles.share,
          { width: `${share ?? 0}%`, backgroundColor: colors.inset },
        ]}
      />
      <Icon
        name={isChosen ? 'checkmark-circle' : 'ellipse-outline'}
        size={19}
        color={isChosen ? colors.accent : colors.quiet}
      />
      <CardText style={[styles.label, { color: colors.text }]}>
        {shownPreview(label)}
      </CardText>
      <View style={styles.percent}>
        <Text style={[styles.number, { color: colors.text }]}>{percent}</Text>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  options: { gap: 6 },
  option: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingVertical: 7,
    paddingHorizontal: 9,
    borderWidth: 1.5,
    borderRadius: 12,
    overflow: 'hidden',
  },
  pressed: { opacity: 0.75 },
  share: { position: 'absolute', start: 0, top: 0, bottom: 0 },
  label: { flexShrink: 1, minWidth: 0, fontSize: 15, lineHeight: 20 },
  // Its place is there before it is known.
  percent: { minWidth: 40, marginStart: 'auto', alignItems: 'flex-end' },
  number: {
    fontSize: 13,
    lineHeight: 20,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
  total: { fontSize: 12, lineHeight: 16 },
});
