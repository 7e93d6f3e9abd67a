import { batched } from '../utils/batched';
import { supabase } from './supabase';

const known = new Map<string, boolean>();

/** As heard; false until then. */
export const peekVerified = (userId: string): boolean =>
  known.get(userId) ?? false;

const ask = batched(async (userIds) => {
  const { data } = await supabase
    .from('profiles')
    .select('id, verified_at')
    .in('id', userIds);
  const answers = new Map<string, boolean>();
  if (data) for (const userId of userIds) answers.set(userId, false);
  for (const { id, verified_at } of data ?? [])
    answers.set(id, Boolean(verified_at));
  for (const [userId, verified] of answers) known.set(userId, verified);
  return answers;
});

/**
 * Whether a person's identity was checked. Null when nobody could tell. Asked
 * once: rows of lists come and go while somebody scrolls.
 */
export const fetchVerified = async (userId: string): Promise<boolean | null> =>
  known.get(userId) ?? ask(userId);
