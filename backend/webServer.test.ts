import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request, type RequestOptions } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, expect, inject, test } from 'vitest';

import { serveApplication } from '../scripts/serve.mjs';

const backendUrl = inject('backendUrl');
const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
writeFileSync(join(folder, 'index.html'), '<head>');
const application = await serveApplication({ folder, port: 0, backendUrl });
afterAll(() => {
  application.close();
  rmSync(folder, { recursive: true });
});

const socket = {
  connection: 'upgrade',
  upgrade: 'websocket',
  'sec-websocket-version': '13',
  'sec-websocket-key': 'dGhlIHNhbXBsZSBub25jZQ==',
};

/** The status of the answer; 0 when there is none. */
const ask = (address: string, headers: RequestOptions['headers']) =>
  new Promise<number | undefined>((resolve) => {
    request(address, { headers, agent: false })
      .on('response', (response) => resolve(response.resume().statusCode))
      .on('upgrade', (response, opened) => {
        opened.destroy();
        resolve(response.statusCode);
      })
      .on('error', () => resolve(0))
      .end();
  });

const elsewhere = { 'sec-fetch-site': 'cross-site' };
const localPage = 'http://localhost:8081';

test.each([
  ['a program', {}, true],
  ['a page of this machine', { origin: localPage }, true],
  ['its picture', { ...elsewhere, referer: `${localPage}/` }, true],
  ['a tab', { ...elsewhere, 'sec-fetch-dest': 'document' }, true],
  ['a page elsewhere', { origin: 'https://evil.test' }, false],
  ['a page without an address', { origin: 'null' }, false],
  ['a frame', { ...elsewhere, referer: 'https://evil.test/' }, false],
  ['a script', { ...elsewhere, 'sec-fetch-dest': 'script' }, false],
  ['a page that lent its name', { host: 'evil.test:8081' }, false],
])('answers %s %o: %s', async (_, headers, welcome) => {
  const answers = [
    await ask(application.url, headers),
    await ask(`${backendUrl}/local/pushes`, headers),
    await ask(`${backendUrl}/realtime/v1/websocket`, { ...headers, ...socket }),
  ];
  expect(answers).toEqual(welcome ? [200, 200, 101] : [403, 403, 0]);
});

test('outlives requests that make no sense', async () => {
  const upgrade = Object.entries(socket).map((pair) => pair.join(': '));
  for (const url of [application.url, backendUrl])
    for (const path of ['//', '/%', '/%00.js', 'http://x:y/', '/rest/v1/%'])
      for (const method of ['GET', 'POST', 'TRACE'])
        for (const headers of [['connection: close'], upgrade]) {
          const { port } = new URL(url);
          const client = connect(Number(port), '127.0.0.1');
          const lines = [`${method} ${path} HTTP/1.1`, 'host: localhost'];
          client.write([...lines, ...headers, '', ''].join('\r\n'));
          await Promise.race([once(client, 'data'), once(client, 'close')]);
          client.destroy();
        }
  expect(await ask(application.url, {})).toBe(200);
  expect(await ask(`${backendUrl}/local/pushes`, {})).toBe(200);
});
