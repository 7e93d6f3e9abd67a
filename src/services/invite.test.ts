import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.resetModules();
});

/** As a build for a hosted project has them. */
async function linksOf(settings: Record<string, string>) {
  for (const [name, value] of Object.entries(settings))
    vi.stubEnv(`EXPO_PUBLIC_${name}`, value);
  vi.resetModules();
  const { backendAddress } = await import('../platform/backendAddress');
  Object.assign(backendAddress, { url: 'https://p.test', key: 'theirs' });
  const { share } = await import('../platform/share');
  const shared = vi.spyOn(share, 'textAsync').mockResolvedValue('offered');
  const { useAuthStore } = await import('./authStore');
  const setUsername = (username: string) =>
    useAuthStore.setState({ profile: { username } as never });
  const links = await import('./links');
  return { ...links, ...(await import('./invite')), shared, setUsername };
}

test('nothing leads to an address that is not set', async () => {
  const links = await linksOf({});
  expect([
    ...[links.OVU_TERMS, links.OVU_PRIVACY, links.DOWNLOAD_LINK],
    ...[links.OVU_PLAY_STORE, links.OVU_INSTAGRAM, links.OVU_FACEBOOK],
  ]).toEqual([null, null, null, null, null, null]);
  expect(links.inviteMessage()).toMatch(/^Join me on Wendral: [^\n]+$/);
  await links.shareMyLink();
  expect(links.shared).not.toHaveBeenCalled();
});

test('an invitation says where to get the application and whom to look for', async () => {
  const links = await linksOf({
    WEBSITE: 'https://ours.test/',
    INSTAGRAM: 'https://photos.test/our.name/?from=app/1',
  });
  expect(links.INSTAGRAM_HANDLE).toBe('@our.name');
  links.setUsername('Amal.k');
  expect(links.inviteMessage().split('\n\n').slice(1)).toEqual([
    'Download it: https://ours.test/download',
    'Then find me as @Amal.k.',
  ]);
  links.shared.mockRejectedValue(new Error('Nothing to share with'));
  await links.shareMyLink();
  expect(links.shared).toHaveBeenCalledWith(
    'Chat with me on Wendral: https://p.test/functions/v1/u/Amal.k',
  );
});
