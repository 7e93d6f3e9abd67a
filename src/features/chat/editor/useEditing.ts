import { useEffect, useRef, useState } from 'react';

import { t } from '../../../i18n';
import { discardPicked } from '../../../media/mediaFolder';
import { photoLimits } from '../../../media/processMedia';
import { haptics } from '../../../platform/haptics';
import { imageEditor } from '../../../platform/imageEditor';
import type {
  ImageSize,
  SavedImage,
} from '../../../platform/imageEditor.types';
import { photoPainter } from '../../../platform/photoPainter';
import { cropImage } from '../../../store/cropRequests';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { motion } from '../../../theme/tokens';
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

/** Of what is worked on further; hardly anything is lost each time. */
const PAINTED = { longestSide: Infinity, quality: 1 };

/** The photo with what lies on it, and what can be done with both. */
export function useEditing(uri: string) {
  const photo = usePhoto(uri);
  const drawing = useDrawing();
  const [isWorking, runOnce] = useBusy();
  const [isPainted, setIsPainted] = useState(false);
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

  /** With all that lies on it. */
  async function paint(output: typeof PAINTED): Promise<SavedImage> {
    if (!photo.sheet) throw new Error('Nobody has seen the photo yet');
    const painted = await photoPainter.paintAsync(
      photo,
      drawing.onSheet(photo.sheet),
      output,
    );
    made.current.add(painted.uri);
    return painted;
  }

  /** Where it fails, the photo and what lies on it stay as they were. */
  async function change(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!isOpen.current) return;
      console.warn('[PhotoEditor] Could not change the photo:', error);
      showToast(t('editor', 'changeFailed'), 'error');
    }
  }
  const showInstead = (other: Parameters<typeof photo.replaceBy>[0]) =>
    photo.replaceBy(other, () => {
      if (!drawing.isEmpty) setIsPainted(true);
      drawing.clear();
    });
  async function crop(): Promise<void> {
    const whole = drawing.isEmpty
      ? await wholePhoto()
      : (await paint(PAINTED)).uri;
    if (!isOpen.current) return;
    const part = await cropImage(whole);
    if (part === null || part === whole) return;
    made.current.add(part);
    await showInstead({ uri: part, size: null });
  }
  /** One sees it turn at once, long before it is painted. */
  async function turnWithDrawing(): Promise<void> {
    photo.turnAhead();
    try {
      const [{ uri: painted, ...size }] = await Promise.all([
        paint(PAINTED),
        new Promise((resolve) => setTimeout(resolve, motion.standard)),
      ]);
      await showInstead({ uri: painted, size });
    } finally {
      photo.turnBack();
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
    if (drawing.isEmpty) {
      const whole = await wholePhoto();
      const size = whole === uri ? null : await imageEditor.sizeAsync(whole);
      return { uri: whole, size, isFinal: false };
    }
    const { uri: painted, ...size } = await paint(photoLimits(hd));
    return { uri: painted, size, isFinal: true };
  }

  return {
    photo,
    drawing,
    isWorking,
    /** Something of the person's own would go with the editor. */
    isDrawnOn: isPainted || !drawing.isEmpty,
    turn(): void {
      if (!photo.size) return;
      haptics.selection();
      if (photo.turnFurtherAhead() || isWorking) return;
      if (drawing.isEmpty) photo.turn();
      else run(() => change(turnWithDrawing));
    },
    crop(): void {
      haptics.selection();
      run(() => change(crop));
    },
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
