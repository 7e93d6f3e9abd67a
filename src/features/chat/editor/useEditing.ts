import { useEffect, useRef } from 'react';

import { t } from '../../../i18n';
import { discardPicked } from '../../../media/mediaFolder';
import { photoLimits } from '../../../media/processMedia';
import { haptics } from '../../../platform/haptics';
import { imageEditor } from '../../../platform/imageEditor';
import type { ImageSize } from '../../../platform/imageEditor.types';
import { photoPainter } from '../../../platform/photoPainter';
import { cropImage } from '../../../store/cropRequests';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { saveMedia } from '../actions/saveFile';
import { useBusy } from '../viewer/useBusy';
import { useDrawing } from './useDrawing';
import { usePhoto } from './usePhoto';

export type EditedPhoto = {
  uri: string;
  /** Null while nothing was changed: it is the picked one then. */
  size: ImageSize | null;
  /** It was drawn on, in the size and quality that it is sent in. */
  isFinal: boolean;
};

/** The photo with what lies on it, and what can be done with both. */
export function useEditing(uri: string) {
  const photo = usePhoto(uri);
  const drawing = useDrawing();
  const [isWorking, runOnce] = useBusy();
  const isOpen = useRef(true);
  const job = useRef<Promise<void>>(undefined);
  /** Files made on the way. Those that nobody was given go with the editor. */
  const made = useRef(new Set<string>());
  useEffect(() => {
    isOpen.current = true;
    const left = made.current;
    return () => {
      isOpen.current = false;
      void Promise.resolve(job.current).then(() => left.forEach(discardPicked));
    };
  }, []);
  const run = (work: () => Promise<void>) =>
    runOnce(() => (job.current = work()));

  async function wholePhoto(): Promise<string> {
    const whole = await photo.fileAsync();
    if (whole !== uri) made.current.add(whole);
    return whole;
  }

  async function crop(): Promise<void> {
    haptics.selection();
    try {
      const whole = await wholePhoto();
      const part = await cropImage(whole);
      if (part === null || part === whole) return;
      made.current.add(part);
      drawing.clear();
      photo.replaceBy(part);
    } catch (error) {
      console.warn('[PhotoEditor] Could not crop:', error);
    }
  }

  async function save(): Promise<void> {
    const failed = t('editor', 'savePhotoWrong');
    try {
      const whole = await wholePhoto();
      await saveMedia(
        { uri: whole, name: 'photo.jpg', mimeType: 'image/jpeg' },
        {
          saved: t('viewer', 'saved'),
          allowPhotos: t('editor', 'allowSave'),
          failed,
        },
      );
    } catch (error) {
      console.warn('[PhotoEditor] Could not turn the photo:', error);
      showAlert(t('chat', 'saveFailed'), failed);
    }
  }

  async function finished(hd: boolean): Promise<EditedPhoto> {
    const whole = await wholePhoto();
    if (drawing.isEmpty) {
      const size = whole === uri ? null : await imageEditor.sizeAsync(whole);
      return { uri: whole, size, isFinal: false };
    }
    if (!photo.sheet) throw new Error('Nobody has seen the photo yet');
    const { uri: painted, ...size } = await photoPainter.paintAsync(
      whole,
      drawing.onSheet(photo.sheet),
      photoLimits(hd),
    );
    made.current.add(painted);
    return { uri: painted, size, isFinal: true };
  }

  return {
    photo,
    drawing,
    isWorking,
    turn(): void {
      if (!photo.size) return;
      haptics.selection();
      drawing.clear();
      photo.turn();
    },
    crop: () => run(crop),
    save: () => run(save),
    /** Hands nothing on when it fails, nor when the editor was closed meanwhile. */
    finish: (hd: boolean, onDone: (photo: EditedPhoto) => void) =>
      run(async () => {
        try {
          const edited = await finished(hd);
          if (!isOpen.current) return;
          made.current.delete(edited.uri);
          onDone(edited);
        } catch (error) {
          console.warn('[PhotoEditor] Could not finish the photo:', error);
          showToast(t('chat', 'photoFailed'), 'error');
        }
      }),
  };
}
