import { useRef } from 'react';

import { usePhotoWork } from '../../../components/photoTools/usePhotoWork';
import { t } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { showToast } from '../../../store/toasts';

/** A photo before it is shared. What is made of it goes with the composer. */
export function useStoryPhoto(uri: string) {
  const { photo, isWorking, isOpen, run, change, wholePhoto, cutAsync } =
    usePhotoWork(uri);
  /** Shared again, an unchanged photo is the same file. */
  const shared = useRef<{ of: string; file: string }>(undefined);

  async function fileToShare(): Promise<string> {
    const of = `${photo.quarterTurns % 4} ${photo.uri}`;
    if (shared.current?.of !== of)
      shared.current = { of, file: await wholePhoto() };
    return shared.current.file;
  }
  async function crop(): Promise<void> {
    const part = await cutAsync(await wholePhoto());
    if (part !== null)
      await photo.replaceBy({ uri: part, size: null }, () => undefined);
  }
  return {
    photo,
    isWorking,
    /** It is seen turned at once, and written when it is needed. */
    turn(): void {
      if (!photo.size || isWorking) return;
      haptics.selection();
      photo.turn();
    },
    crop: () => run(() => change(crop)),
    /** Hands on null for the photo as it was picked. */
    finish: (onDone: (editedUri: string | null) => void) =>
      run(async () => {
        try {
          const file = await fileToShare();
          if (isOpen()) onDone(file === uri ? null : file);
        } catch (error) {
          console.warn('[StoryComposer] Rotate failed:', error);
          showToast(t('editor', 'changeFailed'), 'error');
        }
      }),
  };
}
