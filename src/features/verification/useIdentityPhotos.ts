import { useEffect, useState } from 'react';

import type { PhotoSource } from '../../components/PhotoSourceSheet';
import { t } from '../../i18n';
import { discardPicked } from '../../media/mediaFolder';
import {
  captureFromCamera,
  pickImageFromLibrary,
} from '../../media/mediaPickers';
import { showToast } from '../../store/toasts';

export type PhotoKind = 'document' | 'selfie';
type Photos = Record<PhotoKind, string | null>;

const NONE: Photos = { document: null, selfie: null };

/** Copies that pickers made. They go when neither the screen nor a request needs them. */
class PickedCopies {
  private readonly uris: string[] = [];
  private holders = 0;

  add(uri: string): void {
    this.uris.push(uri);
    if (this.holders === 0) this.discard();
  }

  /** Returns what gives them free again. */
  hold(): () => void {
    this.holders += 1;
    return () => {
      this.holders -= 1;
      if (this.holders === 0) this.discard();
    };
  }

  private discard(): void {
    for (const uri of this.uris.splice(0)) void discardPicked(uri);
  }
}

/** The photos for an identity request, of which the phone keeps no copy. */
export function useIdentityPhotos() {
  const [photos, setPhotos] = useState(NONE);
  const [copies, setCopies] = useState(() => new PickedCopies());
  useEffect(() => copies.hold(), [copies]);

  async function choose(kind: PhotoKind, source: PhotoSource): Promise<void> {
    try {
      const picked = await (source === 'camera'
        ? captureFromCamera('photo')
        : pickImageFromLibrary());
      if (!picked) return;
      copies.add(picked.uri);
      setPhotos((before) => ({ ...before, [kind]: picked.uri }));
    } catch (error) {
      // The phone may have no room for a copy, and another application the camera.
      console.warn('[settings] Could not take the photo:', error);
      showToast(t('updates', 'unreadable'), 'error');
    }
  }

  /** The next request begins with none. */
  function clear(): void {
    setPhotos(NONE);
    setCopies(new PickedCopies());
  }

  return { photos, choose, clear, hold: () => copies.hold() };
}
