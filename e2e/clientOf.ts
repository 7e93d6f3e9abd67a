import type { Session, SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';

import { newClient } from '../test/people';

/** Runs in the page. */
function readSession(): Session {
  const key = Object.keys(localStorage).find((name) =>
    /^secure:sb-.*-auth-token$/.test(name),
  );
  return JSON.parse(localStorage.getItem(key ?? '') ?? 'null') as Session;
}

/** Lets a test do something with the sign-in of this very phone. */
export async function clientOf(
  page: Page,
): Promise<{ client: SupabaseClient; id: string }> {
  const client = newClient();
  const session = await page.evaluate(readSession);
  const { error } = await client.auth.setSession(session);
  if (error) throw error;
  return { client, id: session.user.id };
}
