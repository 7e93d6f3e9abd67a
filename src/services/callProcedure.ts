import { answerOf, ServerError } from './serverAnswer';
import { AuthError } from './signInRules';
import { supabase } from './supabase';

/** A refusal is for the person to read: in these words, or in the server's. */
export async function callProcedure(
  name: string,
  values: Record<string, unknown>,
  text?: string,
): Promise<unknown> {
  try {
    return answerOf(await supabase.rpc(name, values));
  } catch (error) {
    if (!(error instanceof ServerError && error.refused)) throw error;
    throw new AuthError(text ?? error.message, { cause: error });
  }
}
