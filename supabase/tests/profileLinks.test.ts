import { join } from 'node:path';

import { expect, inject, test } from 'vitest';

import { Functions } from '../../backend/functions';

// A make of phones that sounds like a robot.
const ANDROID = 'Mozilla/5.0 (Linux; Android 16; CUBOT P80) Chrome/150 Mobile';
const ROBOT = `${ANDROID} Safari/537.36 (compatible; Somebot/2.1; +http://bot.test)`;
const COMPUTER = 'Mozilla/5.0 (X11; Linux x86_64) Chrome/150';

const download = 'https://site.test/download?for=android;x';
const app = 'https://web.test/';
const both = { DOWNLOAD_URL: download, BROWSER_BUILD_URL: app };
const intent = (username: string, otherwise = '') =>
  `intent://u/${username}#Intent;scheme=ovuwendral;package=app.wendral;${otherwise && `S.browser_fallback_url=${encodeURIComponent(otherwise)};`}end`;

type Settings = Partial<typeof both>;

test.each<[string, string, Settings, string | number]>([
  ['amal.K_1', COMPUTER, both, 'https://web.test/u/amal.K_1'],
  ['amal%2Ek?from=chat', ROBOT, both, 'https://web.test/u/amal.k'],
  ['amal', '', { DOWNLOAD_URL: download }, download],
  ['amal', COMPUTER, {}, 200],
  ['amal', ANDROID, both, intent('amal', download)],
  [
    'amal',
    ANDROID,
    { BROWSER_BUILD_URL: app },
    intent('amal', 'https://web.test/u/amal'),
  ],
  ['amal', ANDROID, {}, intent('amal')],
  ...[
    ...['', 'am', 'a'.repeat(28), '.amal', 'amal.', 'a..mal', '@amal', 'أمل'],
    ...['%E0%A', 'amal/', 'x/amal', '%2F%2Fevil.test', 'amal%0A', 'amal;end'],
  ].map((name): [string, string, Settings, number] => [
    name,
    ANDROID,
    both,
    404,
  ]),
])('the link to "%s" leads %s on', async (name, agent, settings, expected) => {
  const functions = new Functions(join(__dirname, '../functions'), settings);
  const address = new URL(`http://server/functions/v1/u/${name}`);
  for (const method of ['GET', 'HEAD']) {
    const headers = { 'user-agent': agent };
    const request = new Request(address, { method, headers });
    const answer = await functions.answer(request, address);
    const location = answer.headers.get('location');
    expect(location ?? answer.status).toBe(expected);
    expect(answer.status === 302).toBe(location !== null);
  }
});

test('the local server leads without a key to a page of its own', async () => {
  const answer = await fetch(`${inject('backendUrl')}/functions/v1/u/amal`);
  expect(answer.url).toBe(`${inject('backendUrl')}/pages/download`);
  expect(await answer.text()).toContain('EXPO_PUBLIC_WEBSITE');
  for (const path of ['', 'constructor', '%E0%A', '..%2Fdownload'])
    expect((await fetch(`${inject('backendUrl')}/pages/${path}`)).status).toBe(
      404,
    );
});
