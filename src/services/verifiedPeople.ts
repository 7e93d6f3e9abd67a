import { batched } from '../utils/batched';
import { supabase } from './supabase';

const known = new Map<string, boolean>();

/** As last heard; false until then. */
export const peekVerified = (userId: string): boolean =>
  known.get(userId) ?? false;

/** Whether a person's identity was checked. Null when nobody could tell. */
export const fetchVerified = batched(async (userIds) => {
  const { data } = await supabase
    .from('profiles')
    .select('id, verified_at')
    .in('id', userIds);
  const answers = new Map<string, boolean>(
    data?.map(({ id, verified_at }) => [id, Boolean(verified_at)]),
  );
  for (const [userId, verified] of answers) known.set(userId, verified);
  return answers;
});
