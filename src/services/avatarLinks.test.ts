import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

/** Signs every picture but the missing one, which also fails its whole batch. */
const requests: string[] = [];
const server = createServer((request, response) => {
  let body = '';
  request.on('data', (piece) => (body += piece));
  request.on('end', () => {
    const { paths } = JSON.parse(body) as { paths?: string[] };
    const [, path = ''] = (request.url ?? '').split('/sign/avatars/');
    const asked = paths ?? [path];
    requests.push(asked.join(' '));
    const link = (name: string) => ({
      path: name,
      signedURL: `/object/sign/avatars/${name}?token=${requests.length}`,
    });
    const missing = asked.includes('missing.jpg');
    response.writeHead(missing ? 404 : 200, {
      'content-type': 'application/json',
    });
    response.end(
      JSON.stringify(
        missing
          ? { message: 'Object not found' }
          : paths
            ? paths.map(link)
            : link(path),
      ),
    );
  });
});

let avatars: typeof import('./avatarLinks');

beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const phone = newPhone('avatars', { backendUrl: `http://127.0.0.1:${port}` });
  avatars = await phone.start(() => import('./avatarLinks'));
});
afterAll(() => server.close());
beforeEach(() => void requests.splice(0));

test('a list of pictures is signed in one request, each picture once', async () => {
  const links = await Promise.all(
    [
      'a.jpg',
      'b.jpg',
      'https://x.co/storage/v1/object/public/avatars/a.jpg?v=2',
      'https://x.co/storage/v1/object/sign/avatars/b%2Ejpg?token=old',
      'https://pictures.example/avatars/c.jpg?size=2',
      'file:///picked.jpg',
      'https://x.co/storage/v1/object/public/avatars/%E0%A4%A',
      '',
    ].map(avatars.resolveAvatarUrl),
  );
  expect(requests).toEqual(['a.jpg b.jpg']);
  expect(links[0]).toContain('/avatars/a.jpg?token=1');
  expect(links.slice(2)).toEqual([
    links[0],
    links[1],
    'https://pictures.example/avatars/c.jpg?size=2',
    'file:///picked.jpg',
    null,
    null,
  ]);
});

test('a link to a chat brings no picture from elsewhere', () => {
  const { port } = server.address() as AddressInfo;
  const isOurs = (value: string) => avatars.isOurPicture(value);
  expect(isOurs('a/avatar-1.jpg')).toBe(true);
  const here = `http://127.0.0.1:${port}/storage/v1/object/sign`;
  expect(isOurs(`${here}/avatars/b.jpg?token=1`)).toBe(true);
  expect(isOurs(`${here}/chat-media/huge.jpg?token=1`)).toBe(false);
  expect(isOurs('https://pictures.example/avatars/b.jpg')).toBe(false);
  expect(isOurs('data:image/jpeg;base64,/9j/')).toBe(false);
});

test('a missing picture costs the others nothing and is asked for again', async () => {
  const links = () =>
    Promise.all(['d.jpg', 'missing.jpg'].map(avatars.resolveAvatarUrl));
  expect(await links()).toEqual([expect.stringContaining('d.jpg'), null]);
  expect(await links()).toEqual([expect.stringContaining('d.jpg'), null]);
  expect(requests).toEqual([
    'd.jpg missing.jpg',
    'd.jpg',
    'missing.jpg',
    'missing.jpg',
    'missing.jpg',
  ]);
});

test('a link is renewed when its last five minutes begin', async () => {
  await avatars.resolveAvatarUrl('e.jpg');
  const now = Date.now();
  const clock = vi.spyOn(Date, 'now');
  const signedAfter = async (minutes: number) => {
    clock.mockReturnValue(now + minutes * 60_000);
    await avatars.resolveAvatarUrl('e.jpg');
    return requests.length;
  };
  expect(await signedAfter(54)).toBe(1);
  expect(await signedAfter(55)).toBe(2);
  clock.mockRestore();
});
