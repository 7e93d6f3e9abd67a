import { call } from './project.ts';

const PUSHES_A_REQUEST = 100;

/** A message of the push relay. Without a title it only wakes the app. */
export type Push = {
  to: string;
  data: Record<string, string>;
  title?: string;
  body?: string;
  sound?: 'default';
  channelId?: string;
  categoryId?: string;
};

type Ticket = { status: 'ok' | 'error'; details?: { error?: string } };

export async function sendPushes(pushes: Push[]): Promise<void> {
  const relay = Deno.env.get('PUSH_RELAY_URL') ?? 'https://exp.host';
  for (let start = 0; start < pushes.length; start += PUSHES_A_REQUEST) {
    const batch = pushes.slice(start, start + PUSHES_A_REQUEST);
    const response = await fetch(`${relay}/--/api/v2/push/send`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(
        batch.map((push) => ({
          ...push,
          priority: 'high',
          _contentAvailable: true,
        })),
      ),
    });
    if (!response.ok)
      throw new Error(`The push relay answered ${response.status}`);
    const { data: tickets } = (await response.json()) as { data: Ticket[] };
    const gone = batch.filter(
      (_, index) => tickets[index]?.details?.error === 'DeviceNotRegistered',
    );
    if (gone.length > 0)
      await call('forget_push_tokens', { tokens: gone.map(({ to }) => to) });
  }
}
