import { useState } from 'react';

import { usePhotoWork } from '../../../components/photoTools/usePhotoWork';
import { t } from '../../../i18n';
import { photoLimits } from '../../../media/processMedia';
import { haptics } from '../../../platform/haptics';
import { imageEditor } from '../../../platform/imageEditor';
import type {
  ImageSize,
  SavedImage,
} from '../../../platform/imageEditor.types';
import { photoPainter } from '../../../platform/photoPainter';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { motion } from '../../../theme/tokens';
import { saveMedia } from '../viewer/saveFile';
import { useDrawing } from './useDrawing';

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
  const { photo, isWorking, isOpen, run, change, wholePhoto, ...work } =
    usePhotoWork(uri);
  const drawing = useDrawing();
  const [isPainted, setIsPainted] = useState(false);

  /** With all that lies on it. */
  async function paint(output: typeof PAINTED): Promise<SavedImage> {
    if (!photo.sheet) throw new Error('Nobody has seen the photo yet');
    const painted = await photoPainter.paintAsync(
      photo,
      drawing.onSheet(photo.sheet),
      output,
    );
    work.noteMade(painted.uri);
    return painted;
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
    const part = await work.cutAsync(whole);
    if (part !== null) await showInstead({ uri: part, size: null });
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
          if (!isOpen()) return;
          work.handOver(edited.uri);
          onDone(edited);
        } catch (error) {
          console.warn('[PhotoEditor] Could not finish the photo:', error);
          showToast(t('chat', 'photoFailed'), 'error');
        }
      }),
  };
}
