import { files } from '../platform/files';
import type { PickedMedia } from '../platform/imagePicker.types';
import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey, SLOT_IDS } from '../services/accountSlots';

const KEY = 'ovu_camera_for_chat';
/** Where the phone's camera writes. */
const FOLDER = `${files.cacheFolder}ImagePicker/`;
const LASTING_MS = 10 * 60_000;

type Note = { conversationId: string; openedAt: number };

/**
 * Notes for which chat the camera opens; null when it has answered, and when
 * anything else is picked. Nothing tells later what a file was taken for, so the
 * note holds only until the next one may be made.
 */
export function noteCamera(conversationId: string | null): void {
  try {
    for (const slot of SLOT_IDS) keyValueStore.removeItem(scopedKey(KEY, slot));
    if (conversationId === null) return;
    const note: Note = { conversationId, openedAt: Date.now() };
    keyValueStore.setItem(scopedKey(KEY), JSON.stringify(note));
  } catch (error) {
    console.warn('[media] Could not note whom the camera is for:', error);
  }
}

/**
 * The photo that was taken for a chat when Android ended the application behind the
 * camera, as it does on phones with little memory.
 */
export async function findLeftPhoto() {
  const noted = keyValueStore.getItem(scopedKey(KEY));
  if (noted === null) return null;
  const { conversationId, openedAt } = JSON.parse(noted) as Note;
  const since = Math.max(openedAt, Date.now() - LASTING_MS);
  const found = [];
  for (const name of await files.listAsync(FOLDER)) {
    const uri = FOLDER + name;
    const info = await files.infoAsync(uri);
    // Whoever takes no photo leaves an empty file.
    if (info && info.size > 0 && info.modifiedAt >= since)
      found.push({ conversationId, uri, ...info });
  }
  // A copy that was begun for the application may not be whole.
  found.sort((one, other) => one.modifiedAt - other.modifiedAt);
  return found[0] ?? null;
}

let taken: string | undefined;

/** Once; null when none waits for this chat. */
export async function takeLeftPhoto(
  conversationId: string,
): Promise<PickedMedia | null> {
  const left = await findLeftPhoto();
  if (left?.conversationId !== conversationId || left.uri === taken)
    return null;
  taken = left.uri;
  return {
    uri: left.uri,
    kind: 'image',
    width: null,
    height: null,
    durationMs: null,
    byteSize: left.size,
    mimeType: 'image/jpeg',
  };
}
