import {
  keepShownItem,
  readShownItems,
  type ShownItem,
} from '../database/dao/shownItemsDao';
import type { Message, MessageType } from '../database/records';
import { onSignOut } from '../services/signOutHooks';

/** The server keeps what these show, or how it ended. */
const WITH_ITEM: readonly MessageType[] = [
  'poll',
  'event',
  'checklist',
  'game',
  'location',
];

const items = new Map<string, unknown>();
onSignOut(() => items.clear());

/** Makes what these messages showed last ready to be drawn. */
export async function readItemsOf(messages: Message[]): Promise<void> {
  const ids = messages
    .filter(({ messageType }) => WITH_ITEM.includes(messageType))
    .map(({ clientMessageId }) => clientMessageId);
  if (ids.length === 0) return;
  for (const { id, item } of await readShownItems(ids))
    if (!items.has(id)) items.set(id, item);
}

/** Null when it isn't known on this phone. */
export const shownItem = (id: string): unknown => items.get(id) ?? null;

/** `clientMessageId`: the message that shows it, and with which it goes. */
export function keepItem(clientMessageId: string, shown: ShownItem): void {
  items.set(shown.id, shown.item);
  keepShownItem(clientMessageId, shown).catch((error: unknown) =>
    console.warn('[cards] Could not keep what was read:', error),
  );
}
