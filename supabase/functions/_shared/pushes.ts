import { call } from './project.ts';

const PUSHES_A_REQUEST = 100;
const LONGEST_WAIT_MS = 10_000;

/** Phones hold back the urgent pushes of an app whose urgent ones show nothing. */
const SHOWN = new Set([
  'message',
  'login_alert',
  'identity_review',
  'call',
  'call_cancel',
  'group_call',
]);

/** It carries only data: what a notification says is the phone's to decide. */
export type Push = {
  to: string;
  /** Seconds until it is worth nothing. */
  ttl?: number;
  data: { kind: string; recipientId: string } & Record<string, string>;
};

type Ticket = { details?: { error?: string } };

/** `refused`: the relay takes no list with this push in it. */
type Result = 'taken' | 'gone' | 'refused' | 'failed';

async function offer(pushes: Push[]): Promise<Result[]> {
  const relay = Deno.env.get('PUSH_RELAY_URL') ?? 'https://exp.host';
  try {
    const response = await fetch(`${relay}/--/api/v2/push/send`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(
        pushes.map((push) => ({
          ...push,
          priority: SHOWN.has(push.data.kind) ? 'high' : 'normal',
          _contentAvailable: true,
        })),
      ),
      signal: AbortSignal.timeout(LONGEST_WAIT_MS),
    });
    if (response.status === 400) return await offerApart(pushes);
    if (!response.ok)
      throw new Error(`The push relay answered ${response.status}`);
    const { data: tickets } = (await response.json()) as { data: Ticket[] };
    return pushes.map((_, index) =>
      tickets[index]?.details?.error === 'DeviceNotRegistered'
        ? 'gone'
        : 'taken',
    );
  } catch (error) {
    console.error(error);
    return pushes.map(() => 'failed');
  }
}

/** Halves find a wrong token among a hundred in a few requests. */
async function offerApart(pushes: Push[]): Promise<Result[]> {
  if (pushes.length === 1) return ['refused'];
  const middle = Math.ceil(pushes.length / 2);
  const halves = [pushes.slice(0, middle), pushes.slice(middle)];
  return (await Promise.all(halves.map(offer))).flat();
}

/** Returns those that the relay didn't get, to be tried again. */
export async function sendPushes(pushes: Push[]): Promise<Push[]> {
  const lists: Push[][] = [];
  for (let start = 0; start < pushes.length; start += PUSHES_A_REQUEST)
    lists.push(pushes.slice(start, start + PUSHES_A_REQUEST));
  const results = (await Promise.all(lists.map(offer))).flat();
  const those = (result: Result) =>
    pushes.filter((_, index) => results[index] === result);

  const lost = those('gone');
  // What it refuses to everybody is no fault of their tokens.
  if (results.includes('taken')) lost.push(...those('refused'));
  if (lost.length > 0)
    await call('forget_push_tokens', { tokens: lost.map(({ to }) => to) });
  return those('failed');
}
