import { expect, inject, test } from 'vitest';

const relay = inject('backendUrl');

async function send(to: string, text: string, ttl?: number): Promise<void> {
  const body = JSON.stringify([{ to, ttl, data: { text } }]);
  await fetch(`${relay}/--/api/v2/push/send`, { method: 'POST', body });
}

/** What a page reads until it leaves, as soon as that has come. */
async function openPage(token: string, last = '') {
  const leaving = new AbortController();
  const { body } = await fetch(
    `${relay}/pushes?token=${encodeURIComponent(token)}`,
    { headers: last ? { 'last-event-id': last } : {}, signal: leaving.signal },
  );
  const reader = body!.pipeThrough(new TextDecoderStream()).getReader();
  let read = '';
  return {
    async reads(text: string): Promise<string> {
      while (!read.includes(text)) read += (await reader.read()).value;
      return read;
    },
    /** What it will say it has read when it comes back. */
    leave() {
      leaving.abort();
      return [...read.matchAll(/^id: (.+)$/gm)].at(-1)?.[1] ?? '';
    },
  };
}

test('a page gets its own pushes, also from while its network was away', async () => {
  const newToken = async () =>
    (await (await fetch(`${relay}/pushes`)).json()) as string;
  const [token, other] = [await newToken(), await newToken()];

  const page = await openPage(token);
  await page.reads('id');
  await send(other, 'for others');
  await send(token, 'first');
  expect(await page.reads('first')).not.toContain('for others');
  const last = page.leave();
  await send(token, 'a call that is over', 0);
  await send(token, 'meanwhile');

  const again = await openPage(token, last);
  expect(await again.reads('meanwhile')).not.toMatch(/first|over/);
  const newPage = await openPage(token);
  await newPage.reads('id');
  await send(token, 'at last');
  expect(await newPage.reads('at last')).not.toContain('meanwhile');
  again.leave();
  newPage.leave();
});
