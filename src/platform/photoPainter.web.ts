import { editPicture, imageEditor } from './imageEditor.web';
import type { PhotoPainter } from './photoPainter.types';
import { planPhoto } from './photoPlan';

export const photoPainter: PhotoPainter = {
  async paintAsync(uri, drawing, { longestSide, quality }) {
    const photo = await imageEditor.sizeAsync(uri);
    const plan = planPhoto(photo, drawing, longestSide);
    return editPicture(uri, {
      edit: { resize: { width: plan.width, height: plan.height } },
      as: { type: 'image/jpeg', quality },
      plan,
    });
  },
};
