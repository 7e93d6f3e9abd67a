import { expect, test, vi } from 'vitest';

const HOUR_MS = 3_600_000;
const answers: (object | Promise<never>)[] = [];

vi.mock('../../services/supabase', () => ({
  SUPABASE_URL: 'https://project.example',
  supabase: {
    functions: {
      invoke: async () => ({ data: await answers.shift(), error: null }),
    },
  },
}));

const relayFor = (hours: number, name = 'relay') => ({
  urls: [`turn:${name}.example`],
  username: 'somebody',
  credential: 'secret',
  expiresAt: new Date(Date.now() + hours * HOUR_MS).toISOString(),
});

/** As after a start of the application. */
async function serversAfter(...answered: typeof answers) {
  vi.resetModules();
  answers.length = 0;
  answers.push(...answered);
  const { getIceServers } = await import('./iceServers');
  await getIceServers(50);
  const servers = await getIceServers(50);
  return servers.flatMap(({ urls }) => urls).filter((url) => /^turn/.test(url));
}

test('a call has a relay that lasts, and never waits long for one', async () => {
  const [lasting, next] = [relayFor(12), relayFor(12, 'next')];
  expect(await serversAfter(lasting, next)).toEqual(lasting.urls);
  expect(await serversAfter(relayFor(2), next)).toEqual(next.urls);

  const { expiresAt, ...incomplete } = relayFor(12);
  expect(expiresAt).toBeTruthy();
  expect(await serversAfter(incomplete)).toEqual([]);
  expect(await serversAfter({ ...lasting, urls: [] })).toEqual([]);
  expect(await serversAfter(new Promise(() => undefined))).toEqual([]);
});
