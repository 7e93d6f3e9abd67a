import { editPicture, imageEditor } from './imageEditor.web';
import type { PhotoPainter } from './photoPainter.types';
import { planPhoto } from './photoPlan';
import { turnedBy } from './turnedBy';

export const photoPainter: PhotoPainter = {
  async paintAsync({ uri, quarterTurns }, drawing, { longestSide, quality }) {
    const photo = turnedBy(quarterTurns, await imageEditor.sizeAsync(uri));
    const plan = planPhoto(photo, drawing, longestSide);
    return editPicture(uri, {
      edit: { resize: turnedBy(quarterTurns, plan), quarterTurns },
      as: { type: 'image/jpeg', quality },
      plan,
    });
  },
};
