import { afterAll, beforeAll, inject, test } from 'vitest';

import { serveApplication } from '../../scripts/serve.mjs';
import { buildForBrowser } from '../../scripts/steps.mjs';
import { within } from '../../test/measure';
import { done, newClient, signUp } from '../../test/people';
import { signIn } from '../../test/signIn';
import { newPhone } from '../phone';
import { moveIn } from '../signUp';

const FRIENDS = 10;
const IN_SIGHT = 8;
const REQUESTS = 24;
/** By then a start has asked everything that can wait. */
const START_MS = 25_000;

let application: { url: string; close: () => void };

beforeAll(async () => {
  const folder = await buildForBrowser();
  const backendUrl = inject('backendUrl');
  application = await serveApplication({ folder, port: 0, backendUrl });
}, 300_000);

afterAll(() => application?.close());

test('what a start asks of the server', async () => {
  const { page } = await newPhone({ address: application.url });
  const { phone } = await moveIn(page, 'Amal Haddad', application.url);
  const client = newClient();
  const amal = await signIn(client, phone);
  for (let friend = 0; friend < FRIENDS; friend += 1) {
    const { id, client: writer } = await signUp('Omar');
    const chat = await done<string>(
      writer.rpc('create_direct_conversation', { other_user: amal }),
    );
    await done(
      writer.from('messages').insert({
        client_message_id: crypto.randomUUID(),
        conversation_id: chat,
        sender_id: id,
        content: 'Hello',
      }),
    );
  }
  await page.getByTestId('chat-row').nth(5).waitFor();
  await page.waitForTimeout(START_MS);

  let requests = 0;
  let joins = 0;
  let joinsBefore = NaN;
  page.on('request', (request) => {
    const isAsked = request.url().startsWith(inject('backendUrl'));
    if (isAsked && request.method() !== 'OPTIONS') requests += 1;
  });
  page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => {
      if (String(payload).includes('"phx_join"')) joins += 1;
    });
    socket.on('framereceived', ({ payload }) => {
      if (String(payload).includes('Replication')) joinsBefore ||= joins;
    });
  });
  await page.reload();
  await page.waitForTimeout(START_MS);
  within('joins before the inbox flows', joinsBefore, 3, '');
  within('joins of a start', joins, 3 + IN_SIGHT, '');
  within('requests of a start', requests, REQUESTS, '');
});
