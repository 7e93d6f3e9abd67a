import {
  type KeyFlaw,
  listSessionKeys,
  listSessionKeysAt,
  listSessionKeysOfChat,
  readSessionKey,
  type StoredKey,
  writeSessionKeys,
} from '../database/dao/sessionKeysDao';
import { onSignOut } from '../services/signOutHooks';
import { inSlices } from '../utils/inSlices';
import { openLocalKey, sealLocalKey } from './localKeyVault';

/** Each step of a chat's history, its epoch, has a key of its own. */
export type ChatEpoch = { conversationId: string; epoch: number };
export type ChatKey = ChatEpoch & { key: Uint8Array; flaw?: KeyFlaw | null };

export const nameOf = (conversationId: string, epoch: number) =>
  `${conversationId}:${epoch}`;

type KeysOfChats = Map<string, Map<number, Uint8Array>>;

/**
 * Keys opened since the application started, by chat and epoch. A sign-out puts
 * new ones in place, so that work which is still under way fills maps that
 * nobody reads.
 */
let opened: KeysOfChats = new Map();
/** Stored, but they don't open: as good as missing. */
let broken = new Map<string, ChatEpoch>();

onSignOut(() => {
  opened = new Map();
  broken = new Map();
});

export const keyInMemory = (conversationId: string, epoch: number) =>
  opened.get(conversationId)?.get(epoch);

function keepInMemory(
  keys: KeysOfChats,
  { conversationId, epoch, key }: ChatKey,
) {
  const ofChat = keys.get(conversationId);
  if (ofChat) ofChat.set(epoch, key);
  else keys.set(conversationId, new Map([[epoch, key]]));
}

export const listBrokenKeys = (): ChatEpoch[] => [...broken.values()];

async function openStored(row: StoredKey): Promise<Uint8Array | null> {
  const { conversationId, epoch, stored } = row;
  const known = keyInMemory(conversationId, epoch);
  if (known) return known;
  const [keys, misses] = [opened, broken];
  const key = await openLocalKey(conversationId, epoch, stored);
  if (key) keepInMemory(keys, { conversationId, epoch, key });
  else misses.set(nameOf(conversationId, epoch), { conversationId, epoch });
  return key;
}

/** The key if this phone holds it. */
export async function getLocalKey(
  conversationId: string,
  epoch: number,
): Promise<Uint8Array | null> {
  const known = keyInMemory(conversationId, epoch);
  if (known) return known;
  const stored = await readSessionKey(conversationId, epoch);
  return stored === null ? null : openStored({ conversationId, epoch, stored });
}

/**
 * In two steps, so that a key is only given to others when this phone can keep
 * it as well: the first fails while the vault can't be read.
 */
export async function prepareLocalKeys(
  chatKeys: ChatKey[],
): Promise<() => Promise<void>> {
  const [keys, misses] = [opened, broken];
  const rows: StoredKey[] = [];
  for (const { conversationId, epoch, key, flaw } of chatKeys) {
    const stored = await sealLocalKey(conversationId, epoch, key);
    rows.push({ conversationId, epoch, stored, flaw });
  }
  return async () => {
    try {
      // Whoever finds a key in memory finds it in the database as well: a chat
      // whose key seems to be missing there gets another one.
      await writeSessionKeys(rows);
    } finally {
      for (const chatKey of chatKeys) {
        keepInMemory(keys, chatKey);
        misses.delete(nameOf(chatKey.conversationId, chatKey.epoch));
      }
    }
  };
}

export async function saveLocalKeys(chatKeys: ChatKey[]): Promise<void> {
  const save = await prepareLocalKeys(chatKeys);
  await save();
}

async function openAll(rows: StoredKey[]): Promise<ChatKey[]> {
  const keys: ChatKey[] = [];
  for (const row of rows) {
    const key = await openStored(row);
    const { conversationId, epoch, flaw } = row;
    if (key) keys.push({ conversationId, epoch, key, flaw });
  }
  return keys;
}

/**
 * For lists that show many chats: asking for each key alone takes long. Rests between
 * them as long as `untilFree` does.
 */
export async function openKeysTogether(
  wanted: ChatEpoch[],
  untilFree: () => Promise<void>,
): Promise<void> {
  const unknown = wanted.filter(
    ({ conversationId, epoch }) => !keyInMemory(conversationId, epoch),
  );
  if (unknown.length === 0) return;
  await untilFree();
  for await (const row of inSlices(await listSessionKeysAt(unknown))) {
    await untilFree();
    await openStored(row);
  }
}

/** All that open, newest first. */
export const openedKeysOfChat = async (conversationId: string) =>
  openAll(await listSessionKeysOfChat(conversationId));

/** Chat by chat, newest first. */
export const openedKeys = async () => openAll(await listSessionKeys());

/** The newest epoch whose key may seal; null for none. */
export async function newestSealingEpoch(
  conversationId: string,
): Promise<number | null> {
  const keys = await openedKeysOfChat(conversationId);
  return keys.find(({ flaw }) => !flaw)?.epoch ?? null;
}

/** The newest epoch of which this phone holds a working key; 0 for none. */
export async function newestOwnEpoch(
  conversationId: string,
): Promise<{ epoch: number; seals: boolean }> {
  for (const row of await listSessionKeysOfChat(conversationId))
    if (await openStored(row)) return { epoch: row.epoch, seals: !row.flaw };
  return { epoch: 0, seals: false };
}
