import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';
import { pngOf } from '../../test/pictureHeaders';
import { signIn } from '../../test/signIn';

test('a face that was seen once is there at the next start, also offline', async () => {
  const phone = newPhone('faces');
  const start = () =>
    phone.start(async () => ({
      ...(await import('./faces')),
      ...(await import('./signOutHooks')),
      ...(await import('./supabase')),
      ...(await import('../platform/files')),
    }));
  const first = await start();
  const amal = await signIn(first.supabase);
  const upload = async (name: string, content: BlobPart = name) => {
    const path = `${amal}/avatar-${name}.jpg`;
    const { error } = await first.supabase.storage
      .from('avatars')
      .upload(path, new Blob([content], { type: 'image/jpeg' }));
    expect(error).toBeNull();
    return path;
  };
  const [seen, later] = [await upload('1'), await upload('2')];

  expect(first.peekFace(seen)).toBeNull();
  const [face, same] = await Promise.all([seen, seen].map(first.findFace));
  expect(face).toMatchObject({ isNew: true });
  expect(same).toBe(face);
  expect(await first.files.readTextAsync(face?.uri ?? '')).toBe('1');
  // One that can't be made smaller is never drawn whole.
  const huge = await upload('3', pngOf(23_000, 23_000));
  expect([await first.findFace(huge), first.peekFace(huge)]).toEqual([
    null,
    null,
  ]);
  first.noteFirstFaces([null, seen, later, 'https://example.org/a.jpg']);
  phone.end();

  phone.setOnline(false);
  const next = await start();
  await next.openFirstFaces();
  expect(next.peekFace(seen)).toBe(face?.uri);
  expect(await next.findFace(later)).toBeNull();
  // The former picture stands there until the changed one has come.
  expect(next.peekFormerFace(later)).toBe(face?.uri);
  phone.setOnline(true);
  expect(await next.findFace(later)).toMatchObject({ isNew: false });
  expect(next.peekFormerFace(seen)).toBe(next.peekFace(later));

  await next.clearForSignOut();
  await next.removeFaces('');
  expect(next.peekFace(seen)).toBeNull();
  phone.setOnline(false);
  expect(await next.findFace(seen)).toBeNull();
});
