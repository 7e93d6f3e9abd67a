import { expect, test, vi } from 'vitest';

import { signUp } from '../../../test/people';
import { newPhone } from '../../../test/phone';
import { newNumber, signIn } from '../../../test/signIn';

const phone = newPhone('reader');
const app = await phone.start(async () => ({
  ...(await import('./followPerson')),
  ...(await import('../people/contactsService')),
  ...(await import('../../database/dao/profilesDao')),
  ...(await import('../../services/authStore')),
  ...(await import('../../services/supabase')),
}));

/** What a screen would show of them, one after another. */
function follow(id: string) {
  const names: (string | undefined)[] = [];
  let isSaved: boolean | undefined;
  const stop = app.followPerson(id, (news) => {
    if ('isSaved' in news) isSaved = news.isSaved;
    if (!news.known) return;
    const { entry, profile } = news.known;
    const name = entry?.name ?? profile?.displayName;
    if (name !== names.at(-1) || names.length === 0) names.push(name);
  });
  return { names, stop, isSaved: () => isSaved };
}

test('what the phone knows of a person comes first, and nothing after they were left', async () => {
  await app.useAuthStore.getState().initialize();
  await signIn(app.supabase, newNumber());
  const [omar, lina] = await Promise.all([signUp('Omar'), signUp('Lina')]);
  const known = { username: 'omar', display_name: 'Omar last year' };
  await app.upsertProfilesLocal([{ ...known, id: omar.id, avatar_url: null }]);

  const answers = phone.holdAnswers(/get_profile_for_viewer|contacts/);
  const first = follow(omar.id);
  const left = follow(lina.id);
  await vi.waitUntil(() => answers.held() >= 4);
  await expect.poll(() => first.names).toEqual(['Omar last year']);
  await expect.poll(() => left.names).toEqual([undefined]);
  left.stop();
  answers.release();
  await expect.poll(() => first.names).toEqual(['Omar last year', 'Omar']);
  await expect.poll(first.isSaved).toBe(false);

  await app.renameContact(omar.id, 'Omar from work');
  await expect.poll(() => first.names.at(-1)).toBe('Omar from work');
  expect([left.names, left.isSaved()]).toEqual([[undefined], undefined]);
  first.stop();
});
