import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';
import { keyValueStore } from '../platform/keyValueStore';
import { pictureCache } from '../platform/pictureCache';
import { MOST_PIXELS } from '../platform/storedPhoto';
import { throwIfAborted } from '../platform/throwIfAborted';
import { batched } from '../utils/batched';
import { isDrawable } from '../utils/isDrawable';
import { shared } from '../utils/shared';
import {
  ACTIVE_SLOT,
  scopedFileName,
  scopedKey,
  type SlotId,
} from './accountSlots';
import { avatarPicture, resolveAvatarUrl } from './avatarLinks';
import { onSignOut } from './signOutHooks';

/** Pixels: as many as the largest place that shows a face needs. */
const SIDE = 320;
const QUALITY = 0.8;
/** Some 20 MB. */
const MOST = 1_000;
const FIRST_KEY = 'ovu_first_faces';

const folderOf = (slot: SlotId) =>
  `${files.cacheFolder}${scopedFileName('faces', slot)}/`;
const FOLDER = folderOf(ACTIVE_SLOT);
const uriOf = (path: string) =>
  FOLDER + encodeURIComponent(path).replace(/%/g, '=');

/** `isNew`: it has just come, in the place of initials. */
export type Face = { uri: string; isNew: boolean };

/** Where those that were asked for can be drawn from, by their path. */
const ready = new Map<string, string>();
/** The same by whose they are: each change gives the path another time. */
const latest = new Map<string, string>();
/** Can't be made smaller, now or later. */
const broken = new Set<string>();
const subjectOf = (path: string) => path.replace(/-\d+\.\w+$/, '');

let account = new AbortController();

onSignOut(() => {
  account.abort();
  account = new AbortController();
  ready.clear();
  latest.clear();
  broken.clear();
});

/** Never waits: null also for one that the phone holds but hasn't opened yet. */
export const peekFace = (path: string): string | null =>
  ready.get(path) ?? null;

/** What stands there until a changed picture has come. */
export const peekFormerFace = (path: string): string | null =>
  latest.get(subjectOf(path)) ?? null;

/** All that a screen asks for in one go, so that their links are signed in one. */
const openKept = batched(async (paths) => {
  const { signal } = account;
  const opened = await Promise.all(
    paths.map(async (path) => {
      const uri = await pictureCache.openAsync(uriOf(path));
      return uri === null ? [] : [[path, uri] as const];
    }),
  );
  const found = new Map(opened.flat());
  if (signal.aborted) return found;
  for (const [path, uri] of found) {
    ready.set(path, uri);
    latest.set(subjectOf(path), uri);
  }
  return found;
});

/**
 * The picture behind a path of the bucket: from this phone, else from the
 * server. Its path changes with it, so what is kept is never out of date.
 */
export async function findFace(path: string): Promise<Face | null> {
  const uri = peekFace(path) ?? (await openKept(path));
  if (uri !== null) return { uri, isNew: false };
  return broken.has(path) ? null : fetching(path, () => fetchFace(path));
}

const fetching = shared<Face | null>();

async function fetchFace(path: string): Promise<Face | null> {
  const { signal } = account;
  const isNew = peekFormerFace(path) === null;
  const link = await resolveAvatarUrl(path);
  if (link === null) return null;
  try {
    await keepFace(path, link, signal);
  } catch (error) {
    if (!signal.aborted)
      console.warn('[avatars] Could not keep a picture:', error);
    return null;
  }
  const uri = await openKept(path);
  return uri === null ? null : { uri, isNew };
}

async function keepFace(
  path: string,
  link: string,
  signal: AbortSignal,
): Promise<void> {
  const whole = `${uriOf(path)}.whole`;
  try {
    const { status } = await files.downloadAsync(link, whole, { signal });
    if (status !== 200) throw new Error(`The server answered ${status}`);
    const size = await imageEditor.sizeAsync(whole).catch(() => null);
    if (!size || !isDrawable(size, MOST_PIXELS)) {
      broken.add(path);
      throw new Error('It has no size, or too large a one');
    }
    const small = await imageEditor.saveJpegAsync(whole, {
      resize: { width: SIDE },
      quality: QUALITY,
    });
    throwIfAborted(signal);
    await files.moveAsync(small.uri, uriOf(path));
    if (signal.aborted) await files.removeAsync(uriOf(path));
  } finally {
    await files.removeAsync(whole);
  }
}

/** Notes who is seen first, so that the next start has their pictures ready. */
export function noteFirstFaces(avatars: (string | null | undefined)[]): void {
  const paths = avatars.flatMap((avatar) => {
    const picture = avatar ? avatarPicture(avatar) : null;
    return picture && 'path' in picture ? [picture.path] : [];
  });
  const noted = JSON.stringify([...new Set(paths)].sort());
  if (noted !== keyValueStore.getItem(scopedKey(FIRST_KEY)))
    keyValueStore.setItem(scopedKey(FIRST_KEY), noted);
}

/** Before the first screen: its first frame shows them. */
export async function openFirstFaces(): Promise<void> {
  try {
    const noted = keyValueStore.getItem(scopedKey(FIRST_KEY)) ?? '[]';
    await Promise.all((JSON.parse(noted) as string[]).map(openKept));
  } catch (error) {
    console.warn('[avatars] Could not open the first pictures:', error);
  }
}

/** The oldest make room, except those that are in use. */
export async function dropOldFaces(): Promise<void> {
  const inUse = new Set([...ready.keys()].map(uriOf));
  const uris = (await files.listAsync(FOLDER)).map((name) => FOLDER + name);
  if (uris.length <= MOST) return;
  const ages = await Promise.all(
    uris
      .filter((uri) => !inUse.has(uri))
      .map(async (uri) => ({
        uri,
        keptAt: (await files.infoAsync(uri))?.modifiedAt ?? 0,
      })),
  );
  ages.sort((a, b) => a.keptAt - b.keptAt);
  for (const { uri } of ages.slice(0, uris.length - MOST))
    await files.removeAsync(uri);
}

export async function removeFaces(slot: SlotId): Promise<void> {
  keyValueStore.removeItem(scopedKey(FIRST_KEY, slot));
  await files.removeAsync(folderOf(slot));
}
