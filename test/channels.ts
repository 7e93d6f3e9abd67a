import type { SupabaseClient } from '@supabase/supabase-js';

type Words = { event: string; payload?: unknown };

/** Says something in a realtime channel, as phones do. */
export const speak = (
  client: SupabaseClient,
  channel: string,
  ...words: Words[]
) => client.rpc('speak', { channel, words });

/** Whatever is said in a channel from now on. */
export async function listen(
  client: SupabaseClient,
  name: string,
): Promise<{ event: string; payload: Record<string, unknown> }[]> {
  await client.realtime.setAuth();
  const channel = client.channel(name, {
    config: { private: true, broadcast: { replication_ready: true } },
  });
  const heard: Awaited<ReturnType<typeof listen>> = [];
  channel.on('broadcast', { event: '*' }, ({ event, payload }) =>
    heard.push({ event, payload: payload as Record<string, unknown> }),
  );
  await new Promise((flows) => channel.on('system', {}, flows).subscribe());
  return heard;
}
