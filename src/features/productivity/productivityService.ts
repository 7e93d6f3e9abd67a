import type { MessageType } from '../../database/records';
import { t } from '../../i18n';
import type { PlainKey } from '../../i18n/types';
import { digest } from '../../platform/digest';
import { answerOf } from '../../services/serverAnswer';
import { requireStill, requireUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { supabase } from '../../services/supabase';
import { sendCard } from '../../sync/cards';
import {
  flag,
  id,
  listOf,
  nullable,
  number,
  oneOf,
  type Row,
  rowShape,
  text,
} from '../../utils/rowShape';
import {
  line,
  LONGEST_ENTRY,
  LONGEST_EVENT_TITLE,
  LONGEST_LOCATION,
  LONGEST_TITLE,
} from './itemContents';

/** What people do together in a chat: polls, events, lists and games, which the server keeps. */

type PollOption = {
  id: string;
  label: string;
  votes: number;
  selectedByMe: boolean;
};
export type PollResult = {
  id: string;
  question: string;
  allowsMultiple: boolean;
  closesAt: string | null;
  totalVotes: number;
  options: PollOption[];
};

export type EventResponse = 'going' | 'maybe' | 'declined';
export type EventResult = {
  id: string;
  title: string;
  description: string | null;
  startsAt: string;
  endsAt: string | null;
  location: string | null;
  myResponse: EventResponse | null;
  responses: Record<EventResponse, number>;
};

export type ChecklistItem = {
  id: string;
  label: string;
  done: boolean;
  doneBy: string | null;
};
export type Checklist = { id: string; title: string; items: ChecklistItem[] };

export type Mark = 'X' | 'O';
export type TttGame = {
  id: string;
  /** Nine cells in reading order. */
  board: (Mark | '.')[];
  nextTurn: Mark;
  winner: Mark | 'draw' | null;
  xPlayer: string;
  /** Null until somebody has made the first move as O. */
  oPlayer: string | null;
};

export const MOST_OPTIONS = 20;

const createdPoll = rowShape('new poll', {
  id,
  options: listOf(rowShape('poll option', { id, label: line(LONGEST_ENTRY) })),
});

const pollResult = rowShape('poll', {
  id,
  question: line(LONGEST_TITLE),
  allows_multiple: flag,
  closes_at: nullable(text),
  total_votes: number,
  options: listOf(
    rowShape('poll option', {
      id,
      label: line(LONGEST_ENTRY),
      votes: number,
      selected_by_me: flag,
    }),
  ),
});

const eventResult = rowShape('event', {
  id,
  title: line(LONGEST_EVENT_TITLE),
  description: nullable(text),
  starts_at: text,
  ends_at: nullable(text),
  location: nullable(line(LONGEST_LOCATION)),
  my_response: nullable(oneOf('going', 'maybe', 'declined')),
  going: number,
  maybe: number,
  declined: number,
});

const checklist = rowShape('checklist', {
  id,
  title: line(LONGEST_TITLE),
  items: listOf(
    rowShape('checklist item', {
      id,
      label: line(LONGEST_ENTRY),
      done: flag,
      done_by: nullable(id),
    }),
  ),
});

const game = rowShape('game', {
  id,
  board: (value) =>
    typeof value === 'string' && /^[XO.]{9}$/.test(value)
      ? // Each of the nine is one of the three.
        ([...value] as TttGame['board'])
      : undefined,
  next_turn: oneOf('X', 'O'),
  winner: nullable(oneOf('X', 'O', 'draw')),
  x_player: id,
  o_player: nullable(id),
});

const toPoll = (row: Row<typeof pollResult>): PollResult => ({
  id: row.id,
  question: row.question,
  allowsMultiple: row.allows_multiple,
  closesAt: row.closes_at,
  totalVotes: row.total_votes,
  options: row.options.map(({ selected_by_me, ...option }) => ({
    ...option,
    selectedByMe: selected_by_me,
  })),
});

const toEvent = (row: Row<typeof eventResult>): EventResult => ({
  id: row.id,
  title: row.title,
  description: row.description,
  startsAt: row.starts_at,
  endsAt: row.ends_at,
  location: row.location,
  myResponse: row.my_response,
  responses: { going: row.going, maybe: row.maybe, declined: row.declined },
});

const toChecklist = (row: Row<typeof checklist>): Checklist => ({
  id: row.id,
  title: row.title,
  items: row.items.map(({ done_by, ...item }) => ({
    ...item,
    doneBy: done_by,
  })),
});

const toGame = (row: Row<typeof game>): TttGame => ({
  id: row.id,
  board: row.board,
  nextTurn: row.next_turn,
  winner: row.winner,
  xPlayer: row.x_player,
  oPlayer: row.o_player,
});

type Values = Record<string, unknown>;
type Reader<Row> = (value: unknown) => Row | null;

/** `otherwise`: what to say where the server has nothing to show. */
async function ask<Row>(
  procedure: string,
  values: Values,
  read: Reader<Row>,
  otherwise: string,
): Promise<Row> {
  const row = read(answerOf(await supabase.rpc(procedure, values)));
  if (row === null) throw new Error(otherwise);
  return row;
}

/**
 * What was asked for without an answer, and under which message: asked for again,
 * it is the same item, not a second one.
 */
const unanswered = new Map<string, string>();
onSignOut(() => unanswered.clear());

type NewItem<Row> = {
  conversationId: string;
  procedure: string;
  values: Values;
  read: Reader<Row>;
  failure: string;
  messageType: MessageType;
  contentOf: (row: Row) => Values;
};

/** First what the server keeps, then the message that shows it. */
async function create<Row>({
  conversationId,
  procedure,
  values,
  read,
  failure,
  messageType,
  contentOf,
}: NewItem<Row>): Promise<Row> {
  const senderId = requireUserId();
  const item = JSON.stringify([conversationId, procedure, values]);
  const clientMessageId = unanswered.get(item) ?? digest.randomUUID();
  unanswered.set(item, clientMessageId);
  const row = await ask(
    procedure,
    {
      target_conversation: conversationId,
      client_message: clientMessageId,
      ...values,
    },
    read,
    failure,
  );
  requireStill(senderId);
  await sendCard({
    conversationId,
    senderId,
    clientMessageId,
    messageType,
    content: JSON.stringify(contentOf(row)),
  });
  unanswered.delete(item);
  return row;
}

const readId: Reader<string> = (value) => id(value) ?? null;

const filled = (texts: string[]) =>
  texts.map((each) => each.trim()).filter((each) => each !== '');

function refuseIf(isWrong: boolean, reason: PlainKey<'createItem'>): void {
  if (isWrong) throw new Error(t('createItem', reason));
}

/** Each of these also sends the message that shows it. Their errors are to be shown. */
export async function createPoll(poll: {
  conversationId: string;
  question: string;
  options: string[];
  allowsMultiple?: boolean;
}): Promise<string> {
  const question = poll.question.trim();
  const labels = filled(poll.options);
  const allowsMultiple = poll.allowsMultiple ?? false;
  refuseIf(question === '', 'noQuestion');
  refuseIf(labels.length < 2, 'fewOptions');
  refuseIf(labels.length > MOST_OPTIONS, 'manyOptions');
  const created = await create({
    conversationId: poll.conversationId,
    procedure: 'create_poll',
    values: { question, labels, allows_multiple: allowsMultiple },
    read: createdPoll.read,
    failure: t('createItem', 'pollFailed'),
    messageType: 'poll',
    contentOf: (row) => ({
      pollId: row.id,
      question,
      options: row.options,
      allowsMultiple,
    }),
  });
  return created.id;
}

export async function createEvent(event: {
  conversationId: string;
  title: string;
  description?: string;
  startsAt: string;
  endsAt?: string;
  location?: string;
}): Promise<string> {
  const title = event.title.trim();
  const description = event.description?.trim() || null;
  const location = event.location?.trim() || null;
  const start = new Date(event.startsAt);
  const end = event.endsAt === undefined ? null : new Date(event.endsAt);
  refuseIf(title === '', 'noEventTitle');
  refuseIf(Number.isNaN(start.getTime()), 'badStart');
  refuseIf(end !== null && !(end > start), 'badEnd');
  const startsAt = start.toISOString();
  const endsAt = end?.toISOString() ?? null;
  return create({
    conversationId: event.conversationId,
    procedure: 'create_event',
    values: {
      event_title: title,
      event_description: description,
      event_start: startsAt,
      event_end: endsAt,
      event_location: location,
    },
    read: readId,
    failure: t('createItem', 'eventFailed'),
    messageType: 'event',
    contentOf: (eventId) => ({
      eventId,
      title,
      description,
      startsAt,
      endsAt,
      location,
    }),
  });
}

export async function createChecklist(
  conversationId: string,
  listTitle: string,
  items: string[],
): Promise<string> {
  const title = listTitle.trim();
  const labels = filled(items);
  refuseIf(title === '', 'noListTitle');
  refuseIf(labels.length === 0, 'noItems');
  return create({
    conversationId,
    procedure: 'create_checklist',
    values: { list_title: title, labels },
    read: readId,
    failure: t('createItem', 'listFailed'),
    messageType: 'checklist',
    contentOf: (checklistId) => ({ checklistId, title }),
  });
}

export const createTttGame = (conversationId: string): Promise<string> =>
  create({
    conversationId,
    procedure: 'create_ttt_game',
    values: {},
    read: readId,
    failure: t('chat', 'gameFailed'),
    messageType: 'game',
    contentOf: (gameId) => ({ gameId, game: 'tic-tac-toe' }),
  });

const askForPoll = async (procedure: string, values: Values) =>
  toPoll(await ask(procedure, values, pollResult.read, t('cards', 'pollGone')));
const askForEvent = async (procedure: string, values: Values) =>
  toEvent(
    await ask(procedure, values, eventResult.read, t('cards', 'eventGone')),
  );
const askForChecklist = async (procedure: string, values: Values) =>
  toChecklist(
    await ask(procedure, values, checklist.read, t('cards', 'listGone')),
  );
const askForGame = async (procedure: string, values: Values) =>
  toGame(await ask(procedure, values, game.read, t('cards', 'gameGone')));

export const getPollResult = (pollId: string): Promise<PollResult> =>
  askForPoll('poll_result', { target_poll: pollId });
export const getEventResult = (eventId: string): Promise<EventResult> =>
  askForEvent('event_result', { target_event: eventId });
export const getChecklist = (checklistId: string): Promise<Checklist> =>
  askForChecklist('checklist_state', { target_checklist: checklistId });
export const getTttGame = (gameId: string): Promise<TttGame> =>
  askForGame('ttt_game_state', { target_game: gameId });

/** What somebody does answers with what has become of it. */
export const voteInPoll = (
  pollId: string,
  optionId: string,
): Promise<PollResult> =>
  askForPoll('vote_in_poll', { target_poll: pollId, target_option: optionId });
export const respondToEvent = (
  eventId: string,
  response: EventResponse,
): Promise<EventResult> =>
  askForEvent('respond_to_event', { target_event: eventId, answer: response });
export const setChecklistItem = (
  itemId: string,
  done: boolean,
): Promise<Checklist> =>
  askForChecklist('set_checklist_item', { target_item: itemId, is_done: done });
/** `itemId`: chosen by the phone, so that trying again adds no second. */
export const addChecklistItem = (
  checklistId: string,
  itemId: string,
  label: string,
): Promise<Checklist> =>
  askForChecklist('add_checklist_item', {
    target_checklist: checklistId,
    new_item: itemId,
    item_label: label.trim(),
  });
/** `cell`: 1 to 9. */
export const playTttMove = (gameId: string, cell: number): Promise<TttGame> =>
  askForGame('ttt_move', { target_game: gameId, cell });
