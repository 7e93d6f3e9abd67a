import type { OutgoingFile } from '../database/dao/uploadQueueDao';
import type { Message } from '../database/records';
import { appState } from '../platform/appState';
import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey } from '../services/accountSlots';
import { signedInUserId } from '../services/signedInUser';
import { beforeRestart } from '../services/restartApp';
import { onSignOut } from '../services/signOutHooks';

/** Something that was written, and that the database doesn't have yet. */
export type UnstoredWords =
  | { message: Message & { draft?: string }; file?: OutgoingFile }
  | { conversationId: string; draft: string };

type Note = { userId: string | null; words: UnstoredWords[] };

const KEY = scopedKey('ovu_unstored_words');

/** A chat has one draft: the newest takes the place of the former. */
const nameOf = (words: UnstoredWords) =>
  'draft' in words
    ? `draft ${words.conversationId}`
    : words.message.clientMessageId;

const held = new Map<string, UnstoredWords>();
let isAway = false;
let isNoted = false;

/** Where there is no room for the note, the database may still have some. */
function note(): void {
  isNoted = held.size > 0;
  const all: Note = { userId: signedInUserId(), words: [...held.values()] };
  try {
    if (held.size > 0) keyValueStore.setItem(KEY, JSON.stringify(all));
    else keyValueStore.removeItem(KEY);
  } catch (error) {
    console.warn('[Messages] Could not note what was written:', error);
  }
}

/**
 * A browser may end the page at any moment, in the middle of what its database
 * writes. A phone goes on for a while after the person has left.
 */
function noteWhereNeeded(): void {
  if (keyValueStore.isQuick || isAway || isNoted) note();
}

appState.onChange((visibility) => {
  isAway = visibility !== 'active';
  if (isAway && held.size > 0) note();
});

/** After a restore nothing reaches the database until then. */
beforeRestart(async () => {
  if (held.size > 0) note();
});

function forget(name: string): void {
  held.delete(name);
  noteWhereNeeded();
}

onSignOut(() => [...held.keys()].forEach(forget));

/** They outlive the page until the returned function says that they are stored. */
export function holdWords(words: UnstoredWords): () => void {
  const name = nameOf(words);
  held.set(name, words);
  noteWhereNeeded();
  return () => {
    if (held.get(name) === words) forget(name);
  };
}

/**
 * The same for messages whose files are still to be copied. That takes long, so
 * a phone notes them at once, too.
 */
export function holdPicked(
  picked: (UnstoredWords & { message: Message })[],
): void {
  if (picked.length === 0) return;
  for (const words of picked) held.set(nameOf(words), words);
  note();
}

/** Its file couldn't be copied. */
export const forgetPicked = (clientMessageId: string): void =>
  forget(clientMessageId);

const givenUp = new Set<string>();

/** Its writer deletes it: it goes again as soon as it is stored. */
export function giveUp(clientMessageId: string): void {
  givenUp.add(clientMessageId);
  forget(clientMessageId);
}

export const isGivenUp = (clientMessageId: string): boolean =>
  givenUp.has(clientMessageId);

/** Whether the application ended before everything written was stored. */
export const hasUnstoredWords = () => keyValueStore.getItem(KEY) !== null;

/**
 * What this person had written when the application ended, held again. What is
 * held already is being stored.
 */
export function takeUpWords(userId: string): UnstoredWords[] {
  const text = keyValueStore.getItem(KEY);
  if (text === null) return [];
  const noted = JSON.parse(text) as Note;
  const words =
    noted.userId === userId
      ? noted.words.filter((some) => !held.has(nameOf(some)))
      : [];
  for (const some of words) held.set(nameOf(some), some);
  note();
  return words;
}
