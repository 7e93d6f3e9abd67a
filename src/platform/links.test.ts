import { afterEach, expect, test, vi } from 'vitest';

import { links } from './links.web';

afterEach(() => vi.unstubAllGlobals());

test.each([
  'u/amal',
  '/evil.test',
  '\\\\evil.test',
  '\t/evil.test',
  '//a@evil.test',
])('our own link to "%s" stays in the application', async (path) => {
  const origin = 'https://ours.test';
  const assign = vi.fn();
  vi.stubGlobal('window', { location: { origin, assign } });
  await links.openAsync(`ovuwendral://${path}`);
  expect(new URL(assign.mock.lastCall?.[0]).origin).toBe(origin);
});
