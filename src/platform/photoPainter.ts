import { requireNativeModule } from 'expo';

import type { PhotoPainter } from './photoPainter.types';
import { planPhoto, type PhotoPlan } from './photoPlan';
import { readingOf, type Reading, type StoredPhoto } from './storedPhoto';

type Order = PhotoPlan & Pick<Reading, 'sample' | 'turn'> & { quality: number };

type PhotoModule = {
  readPhoto(uri: string): Promise<StoredPhoto>;
  paintPhoto(uri: string, order: Order): Promise<string>;
};

export const photoPainter: PhotoPainter = {
  async paintAsync({ uri, quarterTurns }, drawing, { longestSide, quality }) {
    const media = requireNativeModule<PhotoModule>('OvuMedia');
    const stored = await media.readPhoto(uri);
    const { size, sample, turn } = readingOf(stored, longestSide, quarterTurns);
    const plan = planPhoto(size, drawing, longestSide);
    const painted = await media.paintPhoto(uri, {
      ...plan,
      sample,
      turn,
      quality,
    });
    return { uri: painted, width: plan.width, height: plan.height };
  },
};
