import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import { useBusy } from '../../../components/useBusy';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { textAlignOf } from '../../../messages/textDirection';
import { haptics } from '../../../platform/haptics';
import { signedInUserId } from '../../../services/signedInUser';
import { spacing } from '../../../theme/tokens';
import { formatDayAndTime } from '../../../utils/date';
import {
  cancelEventReminder,
  eventTicketPayload,
  scheduleEventReminder,
} from '../../productivity/eventTickets';
import type { EventContent } from '../../productivity/itemContents';
import {
  type EventResponse,
  type EventResult,
  getEventResult,
  respondToEvent,
} from '../../productivity/productivityService';
import { useSight } from '../bubbles/inSight';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { shownPreview, shownText } from '../text/shownText';
import { CardBody } from './CardBody';
import { CardText } from './CardText';
import { EventTicket } from './EventTicket';
import { untilRead } from './untilRead';
import { useLiveItem } from './useLiveItem';

type Props = {
  message: Message;
  event: EventContent;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

const RESPONSES = [
  'going',
  'maybe',
  'declined',
] as const satisfies EventResponse[];

const DAY = { weekday: 'short', day: 'numeric', month: 'short' } as const;

function startOf(time: string | null): string {
  if (time === null) return '';
  const isThisYear = new Date(time).getFullYear() === new Date().getFullYear();
  return formatDayAndTime(time, isThisYear ? DAY : { ...DAY, year: 'numeric' });
}

/** With this person's answer, which may be in there already. */
function withResponse(
  event: EventResult,
  response: EventResponse,
): EventResult {
  const { myResponse: former } = event;
  if (former === response) return event;
  const responses = { ...event.responses };
  if (former) responses[former] -= 1;
  responses[response] += 1;
  return { ...event, myResponse: response, responses };
}

/** When and where people meet, and who comes. */
export function EventCard({ message, event, colors, onLongPress }: Props) {
  const { eventId } = event;
  const { ref, isInSight } = useSight(message);
  const { item: result, act } = useLiveItem({
    kind: 'event',
    id: eventId,
    keptWith: message,
    isInSight,
    read: getEventResult,
    everyMs: untilRead,
  });
  const [isBusy, run] = useBusy();
  const [ticket, setTicket] = useState<string | null>(null);
  // As the server has it: a message may show others' answers under its own words.
  const { startsAt, location, description } = result ?? event;
  const title = (result ?? event).title || t('preview', 'event');
  const start = startOf(startsAt);

  const respond = (response: EventResponse) =>
    run(async () => {
      if (eventId === null) return;
      haptics.selection();
      try {
        await act(
          () => respondToEvent(eventId, response),
          (shown) => withResponse(shown, response),
        );
      } catch {
        return; // The card shows that it came to nothing.
      }
      if (response === 'declined' || startsAt === null)
        void cancelEventReminder(message);
      else void scheduleEventReminder(message, startsAt);
    });

  function showTicket(): void {
    const userId = signedInUserId();
    if (eventId !== null && userId !== null)
      setTicket(eventTicketPayload(eventId, userId));
  }

  return (
    <CardBody
      ref={ref}
      icon="calendar"
      title={title}
      details={
        <>
          {start !== '' && (
            <CardText style={[styles.start, { color: colors.text }]}>
              {start}
            </CardText>
          )}
          {location && (
            <CardText style={[styles.line, { color: colors.text }]}>
              📍 {shownPreview(location)}
            </CardText>
          )}
          {description && (
            <CardText
              style={[
                styles.line,
                { color: colors.quiet, textAlign: textAlignOf(description) },
              ]}
            >
              {shownText(description)}
            </CardText>
          )}
        </>
      }
      colors={colors}
    >
      {eventId !== null && (
        <View role="radiogroup" aria-label={title} style={styles.responses}>
          {RESPONSES.map((response) => (
            <Response
              key={response}
              text={t('cards', response)}
              count={result && result.responses[response]}
              isOwn={result?.myResponse === response}
              disabled={!result || isBusy}
              colors={colors}
              onPress={() => respond(response)}
              onLongPress={onLongPress}
            />
          ))}
        </View>
      )}
      {result?.myResponse === 'going' && (
        <Pressable
          onPress={showTicket}
          onLongPress={onLongPress}
          style={({ pressed }) => [
            styles.button,
            { backgroundColor: colors.inset },
            pressed && styles.pressed,
          ]}
        >
          <Text style={[styles.word, { color: colors.accent }]}>
            {t('bubble', 'myTicket')}
          </Text>
        </Pressable>
      )}
      <EventTicket
        ticket={ticket}
        title={title}
        start={start}
        onClose={() => setTicket(null)}
      />
    </CardBody>
  );
}

type ResponseProps = {
  text: string;
  /** Null until it is known. */
  count: number | null;
  isOwn: boolean;
  disabled: boolean;
  colors: BubbleColors;
  onPress: () => void;
  onLongPress: () => void;
};

const Response = ({
  text,
  count,
  isOwn,
  disabled,
  colors,
  onPress,
  onLongPress,
}: ResponseProps) => (
  <Pressable
    role="radio"
    aria-checked={isOwn}
    disabled={disabled}
    onPress={onPress}
    onLongPress={onLongPress}
    style={({ pressed }) => [
      styles.button,
      styles.response,
      { backgroundColor: isOwn ? colors.accent : colors.inset },
      pressed && styles.pressed,
    ]}
  >
    <Text
      // Larger, the longest of the three would break inside its word.
      maxFontSizeMultiplier={1.3}
      style={[styles.word, { color: isOwn ? colors.ground : colors.text }]}
    >
      {count === null ? text : `${text} ${count}`}
    </Text>
  </Pressable>
);

const styles = StyleSheet.create({
  start: { fontSize: 15, lineHeight: 20, fontWeight: '600' },
  line: { fontSize: 14, lineHeight: 20 },
  responses: { flexDirection: 'row', gap: 6 },
  response: { flex: 1 },
  button: {
    minHeight: 44,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.xs,
    borderRadius: 12,
  },
  pressed: { opacity: 0.75 },
  word: {
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '700',
    textAlign: 'center',
  },
});
