import { cutWhole } from '../../utils/cutWhole';

/** What messages of the four kinds hold. It comes from other phones: anything may be missing. */

type Choice = { id: string; label: string };

export type PollContent = {
  /** Null: it can't be read from the server. */
  pollId: string | null;
  question: string;
  options: Choice[];
};

export type EventContent = {
  eventId: string | null;
  title: string;
  description: string;
  /** Null for none, and for what isn't a time. */
  startsAt: string | null;
  location: string;
};

export type ChecklistContent = { checklistId: string | null; title: string };
export type GameContent = { gameId: string | null };

type Values = Record<string, unknown>;

const isObject = (value: unknown): value is Values =>
  typeof value === 'object' && value !== null;

function valuesOf(content: string | null): Values {
  try {
    const values: unknown = JSON.parse(content ?? '');
    return isObject(values) ? values : {};
  } catch {
    return {};
  }
}

/** Of a poll or a list. */
export const LONGEST_TITLE = 240;
export const LONGEST_EVENT_TITLE = 160;
export const LONGEST_LOCATION = 240;
/** Of an option, or of what stands on a list. */
export const LONGEST_ENTRY = 120;
export const LONGEST_DESCRIPTION = 2_000;

const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : '';

/**
 * What was typed in a field of one line. Whoever sends thousands of lines instead
 * would have a card that nobody scrolls past.
 */
export const line =
  (longest: number) =>
  (value: unknown): string | undefined =>
    typeof value === 'string'
      ? cutWhole(value.trim().replace(/\s+/g, ' '), longest)
      : undefined;
const titleOf = (value: unknown, longest = LONGEST_TITLE): string =>
  line(longest)(value) ?? '';

const ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const idOf = (value: unknown): string | null =>
  ID.test(textOf(value)) ? textOf(value) : null;

const timeOf = (value: unknown): string | null =>
  Number.isNaN(Date.parse(textOf(value))) ? null : textOf(value);

/** Older ones are plain texts. */
const choiceOf = (option: unknown, place: number): Choice =>
  isObject(option)
    ? { id: textOf(option.id), label: titleOf(option.label, LONGEST_ENTRY) }
    : { id: `${place}`, label: titleOf(option, LONGEST_ENTRY) };

const MOST_OPTIONS = 20;

export function readPollContent(content: string | null): PollContent {
  const { pollId, question, options } = valuesOf(content);
  return {
    pollId: idOf(pollId),
    question: titleOf(question),
    options: Array.isArray(options)
      ? options.slice(0, MOST_OPTIONS).map(choiceOf)
      : [],
  };
}

export function readEventContent(content: string | null): EventContent {
  const values = valuesOf(content);
  return {
    eventId: idOf(values.eventId),
    title: titleOf(values.title, LONGEST_EVENT_TITLE),
    description: textOf(values.description).slice(0, LONGEST_DESCRIPTION),
    startsAt: timeOf(values.startsAt),
    location: titleOf(values.location, LONGEST_LOCATION),
  };
}

export function readChecklistContent(content: string | null): ChecklistContent {
  const { checklistId, title } = valuesOf(content);
  return { checklistId: idOf(checklistId), title: titleOf(title) };
}

export const readGameContent = (content: string | null): GameContent => ({
  gameId: idOf(valuesOf(content).gameId),
});
