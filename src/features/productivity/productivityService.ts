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

const pending = async (..._: unknown[]): Promise<never> => {
  throw new Error('Not there yet.');
};

/** Each of these also sends the message that shows it. Their errors are to be shown. */
export const createPoll: (poll: {
  conversationId: string;
  question: string;
  options: string[];
  allowsMultiple?: boolean;
}) => Promise<string> = pending;
export const createEvent: (event: {
  conversationId: string;
  title: string;
  description?: string;
  startsAt: string;
  endsAt?: string;
  location?: string;
}) => Promise<string> = pending;
export const createChecklist: (
  conversationId: string,
  title: string,
  labels: string[],
) => Promise<string> = pending;
export const createTttGame: (conversationId: string) => Promise<string> =
  pending;

export const getPollResult: (pollId: string) => Promise<PollResult> = pending;
export const getEventResult: (eventId: string) => Promise<EventResult> =
  pending;
export const getChecklist: (checklistId: string) => Promise<Checklist> =
  pending;
export const getTttGame: (gameId: string) => Promise<TttGame> = pending;

/** What somebody does answers with what has become of it. */
export const voteInPoll: (
  pollId: string,
  optionId: string,
) => Promise<PollResult> = pending;
export const respondToEvent: (
  eventId: string,
  response: EventResponse,
) => Promise<EventResult> = pending;
export const setChecklistItem: (
  itemId: string,
  done: boolean,
) => Promise<Checklist> = pending;
/** `itemId`: chosen by the phone, so that trying again adds no second. */
export const addChecklistItem: (
  checklistId: string,
  itemId: string,
  label: string,
) => Promise<Checklist> = pending;
/** `cell`: 1 to 9. */
export const playTttMove: (gameId: string, cell: number) => Promise<TttGame> =
  pending;

export type BusinessProfile = {
  category: string;
  description: string;
  address: string;
  website: string;
  welcomeMessage: string;
  awayMessage: string;
  verifiedAt: string | null;
};
/** Null when the user has none. */
export const getMyBusinessProfile: () => Promise<BusinessProfile | null> =
  pending;
export const saveMyBusinessProfile: (
  profile: Omit<BusinessProfile, 'verifiedAt'>,
) => Promise<void> = pending;
