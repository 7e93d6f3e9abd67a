/**
 * What a push or a shown notification carries, flat. It comes from outside: any
 * field may be missing or of another type.
 */
export type PushRecord = {
  kind?: string;
  conversationId?: string;
  messageId?: string;
  /** Of a message that may not have left yet when somebody asked for a reminder. */
  clientMessageId?: string;
  /** The account that it is meant for. */
  recipientId?: string;
  senderId?: string;
  /** What the sender calls themselves, and the group its members. */
  senderName?: string;
  groupName?: string;
  /** Missing where the sender wants nobody to see it. */
  messageType?: string;
  attachmentIds?: unknown;
  roomId?: string;
  invitationId?: string | null;
  callType?: string;
  callerName?: string;
  /** When a call stops ringing. */
  expiresAt?: string;
  /** What the account was signed in on. */
  deviceName?: string;
  /** What became of an identity request. */
  outcome?: string;
  taskId?: string;
  eventId?: string;
  /** Set by the phone: it was posted for this other account's slot. */
  forAccountSlot?: string;
  /** Set by the phone: it says all that it ever will. */
  withText?: true;
  /** Set by the phone: when it was first shown, in milliseconds. */
  shownAt?: number;
  /** Set by the phone: it stands for the older ones of its chat, … */
  moreSummary?: true;
  /** … which are this many. */
  moreCount?: number;
};

type Members = Record<string, unknown>;

const DEEPEST = 6;
const INNER = [
  'data',
  'notification',
  'request',
  'content',
  'trigger',
  'remoteMessage',
];
/** In these, `body` is what a person reads, whoever has written it. */
const SHOWN = new Set(['content', 'notification']);

const isObject = (value: unknown): value is Members =>
  typeof value === 'object' && value !== null;

function parse(text: unknown): unknown {
  if (typeof text !== 'string') return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const recordInBody = ({ body }: Members): unknown =>
  typeof body === 'string' && body.startsWith('{') ? parse(body) : undefined;

/**
 * Every record in whatever the system hands over: the same push comes as a
 * notification, as a response or raw, with its data as an object or as text.
 */
export function pushRecordsOf(push: unknown): PushRecord[] {
  const found: unknown[] = [];
  function visit(value: unknown, name: string, depth: number): void {
    if (!isObject(value) || depth > DEEPEST) return;
    found.push(value, parse(value.dataString));
    if (!SHOWN.has(name)) found.push(recordInBody(value));
    for (const inner of INNER) visit(value[inner], inner, depth + 1);
  }
  visit(push, '', 0);
  return found.filter(isObject);
}

const isFilled = (value: unknown): value is string =>
  typeof value === 'string' && value !== '';

export type MessageData = PushRecord & {
  conversationId: string;
  messageId: string;
};

export const isMessageData = (record: PushRecord): record is MessageData =>
  record.kind === 'message' &&
  isFilled(record.conversationId) &&
  isFilled(record.messageId);

/** The message that a push tells of. */
export const messageDataOf = (push: unknown): MessageData | null =>
  pushRecordsOf(push).find(isMessageData) ?? null;

/** The account that a push is meant for. */
export const recipientOf = (push: unknown): string | null =>
  pushRecordsOf(push)
    .map(({ recipientId }) => recipientId)
    .find(isFilled) ?? null;

type Shown = { request: { content: Members } };

/** What a notification in the tray was posted with. */
export function trayDataOf({ request: { content } }: Shown): PushRecord {
  const { data } = content;
  const record =
    isObject(data) && Object.keys(data).length > 0
      ? data
      : parse(content.dataString);
  if (!isObject(record)) return {};
  const inner = recordInBody(record);
  return isObject(inner) ? { ...record, ...inner } : record;
}

/** Equal for a push and the notification that is shown for it. */
export function pushIdentity(record: PushRecord): string | null {
  const { kind, messageId, roomId, conversationId } = record;
  if (isFilled(messageId)) return `message:${messageId}`;
  if (isFilled(roomId)) return `room:${roomId}`;
  if (isFilled(conversationId))
    return `${isFilled(kind) ? kind : 'push'}:${conversationId}`;
  return null;
}
