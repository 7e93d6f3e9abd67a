import {
  type ReactionRow,
  removeReactionLocal,
  replaceReactions,
  upsertReactionLocal,
  upsertReactionsLocal,
} from '../database/dao/reactionsDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { remoteReaction } from '../services/backendRows';
import { supabase } from '../services/supabase';
import { chatsChanged } from './chatChanges';

const ROWS_A_PAGE = 1_000;
const ATTEMPTS = 3;

/** Counts what happens on this phone, which an answer on its way can't know. */
let localChanges = 0;

/** Shown at once, and taken back when the server refuses. */
export async function toggleReaction(
  messageId: string,
  conversationId: string,
  userId: string,
  emoji: string,
): Promise<void> {
  const row: ReactionRow = {
    message_id: messageId,
    user_id: userId,
    conversation_id: conversationId,
    emoji,
    created_at: new Date().toISOString(),
  };
  const removed = await removeReactionLocal(row);
  if (!removed) await upsertReactionLocal(row);
  localChanges += 1;
  chatsChanged([conversationId]);

  const { error } = await supabase.rpc('toggle_message_reaction', {
    target_message: messageId,
    target_emoji: emoji,
  });
  localChanges += 1;
  if (!error) return;
  if (removed) await upsertReactionLocal(row);
  else await removeReactionLocal(row);
  chatsChanged([conversationId]);
  throw new Error(error.message, { cause: error });
}

/** What the server announces; it decides whether a reaction stands. */
export async function applyReactionEvent(
  row: ReactionRow,
  kind: 'INSERT' | 'DELETE',
): Promise<void> {
  localChanges += 1;
  if (kind === 'INSERT') await upsertReactionLocal(row);
  else await removeReactionLocal(row);
  chatsChanged([row.conversation_id]);
}

const reactionsOf = (conversationId: string) =>
  supabase
    .from('message_reactions')
    .select('message_id, user_id, conversation_id, emoji, created_at', {
      count: 'exact',
    })
    .eq('conversation_id', conversationId);

async function readAll(conversationId: string): Promise<ReactionRow[]> {
  const rows: ReactionRow[] = [];
  for (;;) {
    const { data, error } = await reactionsOf(conversationId)
      .order('created_at')
      .order('message_id')
      .order('user_id')
      .order('emoji')
      .range(rows.length, rows.length + ROWS_A_PAGE - 1);
    if (error) throw new Error(error.message, { cause: error });
    rows.push(...remoteReaction.readAll(data));
    if (data.length < ROWS_A_PAGE) return rows;
  }
}

/**
 * What was taken away can only be seen by comparing all there is. False when
 * this phone's own changes came in between each time.
 */
async function compareAll(conversationId: string): Promise<boolean> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const before = localChanges;
    const rows = await readAll(conversationId);
    if (localChanges !== before) continue;
    await replaceReactions(conversationId, rows);
    return true;
  }
  return false;
}

/**
 * Reactions given and taken back while this phone was away. The number and the
 * newest time tell whether anything happened since the last look.
 */
export async function syncReactions(conversationId: string): Promise<void> {
  const key = `reactions:${conversationId}`;
  const { data, count, error } = await reactionsOf(conversationId)
    .order('created_at', { ascending: false })
    .limit(1);
  if (error) throw new Error(error.message, { cause: error });
  const total = count ?? 0;
  const newest: string = data[0]?.created_at ?? '';
  const [knownTotal = '0', knownNewest = ''] =
    (await readSyncState(key))?.split('@') ?? [];
  if (total === Number(knownTotal) && newest === knownNewest) return;

  const added = await reactionsOf(conversationId)
    .gt('created_at', knownNewest || '-infinity')
    .order('created_at')
    .limit(ROWS_A_PAGE);
  const rows = remoteReaction.readAll(added.data);
  if (Number(knownTotal) + rows.length === total)
    await upsertReactionsLocal(rows);
  else if (!(await compareAll(conversationId))) return;
  await writeSyncState(key, `${total}@${newest}`);
  chatsChanged([conversationId]);
}
