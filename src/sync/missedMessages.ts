import {
  listAbsentMessages,
  listMissedMessages,
} from '../database/dao/remoteMessagesDao';
import type { RemoteMessage } from '../services/backendRows';
import { pauseForNews } from '../services/rush';
import { supabase } from '../services/supabase';
import { idChunksOf } from '../utils/chunksOf';
import { rowShape, text } from '../utils/rowShape';

/** So many times in a row are chance. More mean that the server stays above its limit. */
const CHANCE = 3;
const LONGEST_ROW = CHANCE + 3;

/** They came by what named them. Others may still be missing. */
const unannounced = new Set<string>();
/** Whether they are here is seen later. */
const named = new Set<string>();

let catchUp: (() => void) | null = null;
let nextLook: ReturnType<typeof setTimeout> | undefined;
/** How many more looks have found something than nothing of late. */
let missedBefore = 0;

/** For when all that is missing is being fetched. */
export function forgetMissed(): void {
  clearTimeout(nextLook);
  nextLook = undefined;
  unannounced.clear();
  named.clear();
}

const messageName = rowShape('message', {
  id: text,
  client_message_id: text,
  conversation_id: text,
  created_at: text,
});

async function isAnyMissed(ids: string[]): Promise<boolean> {
  for (const some of idChunksOf(await listAbsentMessages(ids))) {
    const { data, error } = await supabase
      .from('messages')
      .select('id, client_message_id, conversation_id, created_at')
      .in('id', some);
    if (error) throw new Error(error.message, { cause: error });
    const missed = await listMissedMessages(messageName.readAll(data));
    if (missed.length > 0) return true;
  }
  return false;
}

async function look(): Promise<void> {
  const ids = [...named];
  const isKnown = unannounced.size > 0;
  forgetMissed();
  // Where nobody can tell, something may well be missing.
  const isMissed = isKnown || (await isAnyMissed(ids).catch(() => true));
  missedBefore = isMissed
    ? Math.min(LONGEST_ROW, missedBefore + 1)
    : Math.max(0, missedBefore - 1);
  if (isMissed) catchUp?.();
}

/** Ever less often, or all phones together would keep the server above its limit. */
function lookSoon(): void {
  const times = 2 ** Math.max(0, missedBefore - CHANCE);
  nextLook ??= setTimeout(() => void look(), times * pauseForNews());
}

/** Of a message that a push or an event is about, whether it is here or not. */
export function noteNamed(messageId: string): void {
  if (!catchUp) return;
  named.add(messageId);
  lookSoon();
}

/** For messages that come without having been announced, before they are stored. */
export async function noteUnannounced(rows: RemoteMessage[]): Promise<void> {
  if (!catchUp) return;
  const missed = await listMissedMessages(rows);
  for (const id of missed) unannounced.add(id);
  if (missed.length > 0) lookSoon();
}

/** A push may be faster. */
export function noteAnnounced(rows: RemoteMessage[]): void {
  for (const { id } of rows) unannounced.delete(id);
}

/**
 * Above its limit the server announces only part of what happens, and tells nobody. A
 * message that is named and missing gives it away: then this catches up once, a little
 * later.
 */
export function followMissed(job: () => void): () => void {
  catchUp = job;
  return () => {
    catchUp = null;
    missedBefore = 0;
    forgetMissed();
  };
}
