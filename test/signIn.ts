import type { SupabaseClient } from '@supabase/supabase-js';
import { inject } from 'vitest';

let lastNumber = 70_000_000 + Math.floor(Math.random() * 9_000_000);

/** Nobody else's, so that tests share one server without meeting. */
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
