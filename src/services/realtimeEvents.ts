/** What the server broadcasts on an account's private inbox. */
export const INBOX_EVENTS = [
  'message_insert',
  'message_update',
  'conversation_insert',
  'conversation_update',
  'membership_change',
  'receipt',
  'reaction',
  'attachment',
  'status_ping',
  'key_request',
  'session_key',
  'view_once_opened',
  'device_revoked',
  'todo',
  'media_request',
  'call_invite',
  'room_invite',
  'room_end',
  'identity_review',
] as const;

export type InboxEventName = (typeof INBOX_EVENTS)[number];

/** A row or payload as the server sent it; whoever takes it checks it. */
export type RealtimeRow = Record<string, unknown>;

/** What the chat list and open chats hear. */
export type RealtimeEvent =
  | { type: 'reaction'; row: RealtimeRow; eventKind: 'INSERT' | 'DELETE' }
  | { type: 'membership_change'; row: RealtimeRow; hasLeft: boolean }
  | {
      type:
        | 'message_insert'
        | 'message_update'
        | 'conversation_insert'
        | 'conversation_update'
        | 'device_revoked'
        | 'receipt'
        /** To many people without its `thumbnail`: whoever needs that reads the row. */
        | 'attachment';
      row: RealtimeRow;
    };

/** Whom an inbox broadcast concerns, beside those who listen to its name. */
export type Route = {
  account?: RealtimeEvent;
  conversation?: { id: unknown; event: RealtimeEvent };
};

const isRow = (value: unknown): value is RealtimeRow =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function routeOf(name: InboxEventName, payload: RealtimeRow): Route {
  switch (name) {
    case 'message_insert':
    case 'message_update': {
      const event = { type: name, row: payload };
      return {
        account: event,
        conversation: { id: payload.conversation_id, event },
      };
    }
    case 'conversation_insert':
    case 'conversation_update':
    case 'device_revoked':
      return { account: { type: name, row: payload } };
    case 'membership_change':
      return {
        account: {
          type: name,
          row: isRow(payload.row) ? payload.row : payload,
          hasLeft: payload.op === 'DELETE',
        },
      };
    case 'receipt':
    case 'attachment':
      return {
        conversation: {
          id: payload.conversation_id,
          event: { type: name, row: payload },
        },
      };
    case 'reaction': {
      if (!isRow(payload.row)) return {};
      const eventKind = payload.op === 'DELETE' ? 'DELETE' : 'INSERT';
      return {
        conversation: {
          id: payload.row.conversation_id,
          event: { type: name, row: payload.row, eventKind },
        },
      };
    }
    case 'status_ping':
    case 'key_request':
    case 'session_key':
    case 'view_once_opened':
    case 'todo':
    case 'media_request':
    case 'call_invite':
    case 'room_invite':
    case 'room_end':
    case 'identity_review':
      return {};
  }
}
