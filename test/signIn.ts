import type { SupabaseClient } from '@supabase/supabase-js';
import { inject } from 'vitest';

/** Enough for one test file, and for the next runs of a server that stays. */
const NUMBERS_A_FILE = 40_000;

let lastNumber =
  70_000_000 +
  Number(process.env.VITEST_WORKER_ID) * NUMBERS_A_FILE +
  Math.floor(Math.random() * (NUMBERS_A_FILE - 1_000));

/** Nobody else's: the files of a run share one server, and are numbered. */
export const newNumber = (): string => `+961${(lastNumber += 1)}`;

/** Signs in as a person does: with the code that is texted to the number. */
export async function signIn(
  supabase: SupabaseClient,
  phone = newNumber(),
  backendUrl = inject('backendUrl'),
): Promise<string> {
  const sent = await supabase.auth.signInWithOtp({ phone });
  if (sent.error) throw sent.error;
  const address = `${backendUrl}/local/codes/${phone.slice(1)}`;
  const token = (await (await fetch(address)).text()).trim();
  const { data, error } = await supabase.auth.verifyOtp({
    phone,
    token,
    type: 'sms',
  });
  if (error) throw error;
  if (!data.user) throw new Error('Signed in as nobody');
  return data.user.id;
}
