import { useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import {
  captureFromCamera,
  pickMultipleFromLibrary,
} from '../../../media/mediaPickers';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { mediaItem, type PickedItem } from '../composer/sendFiles';
import type { ReadyToSend } from './MultiSendPreview';

type Picked = { items: PickedMedia[]; hd: boolean };

type Options = {
  sendFiles: (items: PickedItem[]) => Promise<void>;
  /** Into the field of the chat. */
  writeMore: (words: string) => void;
};

/** What is picked for a chat, up to its way out. */
export function useAttaching({ sendFiles, writeMore }: Options) {
  const [picked, setPicked] = useState<Picked | null>(null);

  function preview(items: PickedMedia[], hd = false): void {
    if (items.length > 0) setPicked({ items, hd });
  }

  return {
    picked,
    cancel: () => setPicked(null),
    send({ items, caption, hd, viewOnce }: ReadyToSend): void {
      setPicked(null);
      // Nothing is said with what opens once, and no word is lost.
      if (viewOnce && caption.trim() !== '') writeMore(caption);
      void sendFiles(
        items.map((item, index) =>
          mediaItem(item, {
            hd,
            viewOnce,
            caption: index === items.length - 1 ? caption : '',
          }),
        ),
      );
    },
    choose: useStableCallback(async () =>
      preview(await pickMultipleFromLibrary()),
    ),
    takePhoto: useStableCallback(async () => {
      const photo = await captureFromCamera('photo');
      if (photo) preview([photo]);
    }),
  };
}
