import { onSignOut } from '../../../services/signOutHooks';
import { keepItem, shownItem } from '../../../sync/shownItems';
import { reuseValue } from '../../../utils/reuse';

/** What an action will have made of an item. Applying it twice must do no harm. */
export type Change<Item> = (item: Item) => Item;

type Pending<Item> = { change: Change<Item>; settledAt: number | null };

/** An item as every card of it shows it. Times are places in the order of events. */
export type LiveItem<Item> = {
  id: string;
  /** The client id of the message with which it is kept. */
  keptWith: string | null;
  /** As the server told it last. */
  told: Item | null;
  /** The same with the own changes of which the server hasn't told yet. */
  shown: Item | null;
  pending: Pending<Item>[];
  /** How many actions are on their way. */
  acting: number;
  /** No answer to an earlier read counts any more. */
  changedAt: number;
  reading: { startedAt: number; done: Promise<void> } | null;
  /** When the last read ended, whether or not it brought anything. */
  readAt: number;
  listeners: Set<() => void>;
};

/** So many are remembered beside those that are drawn. */
const MOST_ITEMS = 300;

// Each name begins with a kind, whose cards alone ask for it.
const items = new Map<string, LiveItem<unknown>>();
onSignOut(() => items.clear());

let time = 0;
const next = (): number => (time += 1);

const fresh = <Item>(id: string, known: Item | null): LiveItem<Item> => ({
  id,
  keptWith: null,
  told: known,
  shown: known,
  pending: [],
  acting: 0,
  changedAt: 0,
  reading: null,
  readAt: -Infinity,
  listeners: new Set(),
});

export function liveItem<Item>(id: string): LiveItem<Item> {
  const known = items.get(id);
  if (known) return known as LiveItem<Item>;
  for (const [oldest, { listeners, acting }] of items) {
    if (items.size < MOST_ITEMS) break;
    if (listeners.size === 0 && acting === 0) items.delete(oldest);
  }
  const item = fresh(id, shownItem(id) as Item | null);
  items.set(id, item as LiveItem<unknown>);
  return item;
}

function draw<Item>(item: LiveItem<Item>): void {
  const { told, pending, shown } = item;
  const now =
    told && pending.reduce<Item>((result, { change }) => change(result), told);
  item.shown = reuseValue(shown, now);
  if (item.shown !== shown) for (const listener of item.listeners) listener();
}

/** An answer to what began then holds all that had settled before. */
function tell<Item>(item: LiveItem<Item>, news: Item, startedAt: number): void {
  const told = reuseValue<Item | null>(item.told, news);
  if (told !== item.told && item.keptWith)
    keepItem(item.keptWith, { id: item.id, item: told });
  item.told = told;
  item.pending = item.pending.filter(
    ({ settledAt }) => settledAt === null || settledAt > startedAt,
  );
  draw(item);
}

export function showItem<Item>(item: LiveItem<Item>, told: Item): void {
  item.changedAt = next();
  tell(item, told, item.changedAt);
}

async function readOnce<Item>(
  item: LiveItem<Item>,
  read: () => Promise<Item>,
  startedAt: number,
): Promise<void> {
  try {
    const told = await read();
    if (startedAt > item.changedAt) tell(item, told, startedAt);
  } catch {
    // What was known stays, until the next turn.
  }
  item.readAt = performance.now();
  if (item.reading?.startedAt === startedAt) item.reading = null;
}

/** Once for all who ask. While an action is on its way its answer is awaited instead. */
export async function refreshItem<Item>(
  item: LiveItem<Item>,
  read: () => Promise<Item>,
): Promise<void> {
  if (item.acting > 0) return;
  if (item.reading && item.reading.startedAt > item.changedAt)
    return item.reading.done;
  const startedAt = next();
  const done = readOnce(item, read, startedAt);
  item.reading = { startedAt, done };
  return done;
}

/**
 * Does something with an item, whose answer says what became of it. `change` shows
 * that before. Its errors are to be shown.
 */
export async function actOnItem<Item>(
  item: LiveItem<Item>,
  act: () => Promise<Item>,
  read: () => Promise<Item>,
  change?: Change<Item>,
): Promise<void> {
  const startedAt = (item.changedAt = next());
  const isAlone = item.acting === 0;
  const own = change && { change, settledAt: null as number | null };
  item.acting += 1;
  if (own) item.pending.push(own);
  draw(item);
  let isSure = false;
  try {
    const told = await act();
    // Another one that began meanwhile may have been answered first.
    isSure = isAlone && item.changedAt === startedAt;
    if (own) own.settledAt = next();
    tell(item, told, startedAt);
  } catch (error) {
    item.pending = item.pending.filter((pending) => pending !== own);
    draw(item);
    throw error;
  } finally {
    item.acting -= 1;
    item.changedAt = next();
    if (!isSure) void refreshItem(item, read);
  }
}
