import { useEffect, useRef, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { t } from '../../../i18n';
import { discardPicked } from '../../../media/mediaFolder';
import { pickImageFromLibrary } from '../../../media/mediaPickers';
import {
  createStickerFromImage,
  deleteMySticker,
  listMyStickers,
} from '../../../media/myStickers';
import { files } from '../../../platform/files';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';

export type ShownSticker = {
  uri: string;
  /** What it is drawn from. */
  address: string;
};

async function readStickers(): Promise<ShownSticker[]> {
  const stickers = await listMyStickers();
  return Promise.all(
    stickers.map(async ({ uri }) => ({
      uri,
      address: await files.viewAddressAsync(uri),
    })),
  );
}

/** The person's own stickers, and how one is made of a photo. */
export function useMyStickers() {
  /** Null until they are read. */
  const [stickers, setStickers] = useState<ShownSticker[] | null>(null);
  const [photo, setPhoto] = useState<string | null>(null);
  const [isMaking, setIsMaking] = useState(false);
  /** The edited photo of which a sticker is made for somebody who waits. */
  const making = useRef<string>(null);

  const load = useStableCallback(async () => {
    try {
      setStickers(await readStickers());
    } catch (error) {
      console.warn('[MyStickers] Could not read the stickers:', error);
    }
  });
  useEffect(() => void load(), [load]);

  async function make(edited: string) {
    making.current = edited;
    const isWanted = () => making.current === edited;
    setIsMaking(true);
    try {
      const { uri } = await createStickerFromImage(edited);
      if (!isWanted()) await deleteMySticker(uri);
      await load();
    } catch (error) {
      console.warn('[MyStickers] Could not make a sticker:', error);
      if (isWanted())
        showAlert(t('editor', 'stickerFailed'), t('editor', 'tryAnotherPhoto'));
    }
    for (const uri of new Set([edited, photo ?? edited]))
      void discardPicked(uri);
    setIsMaking(false);
    if (!isWanted()) return;
    making.current = null;
    setPhoto(null);
  }

  return {
    stickers,
    /** Being worked on. */
    photo,
    isMaking,
    async pickPhoto() {
      try {
        const picked = await pickImageFromLibrary();
        if (picked) setPhoto(picked.uri);
      } catch (error) {
        // A phone copies what is picked, and may have no room.
        console.warn('[MyStickers] Could not take what was picked:', error);
        showToast(t('updates', 'unreadable'), 'error');
      }
    },
    make,
    /** Nothing comes of it, though the sticker may be half made. */
    cancel() {
      if (photo !== null && making.current === null) void discardPicked(photo);
      making.current = null;
      setPhoto(null);
    },
    remove: useStableCallback((uri: string) =>
      showAlert(
        t('editor', 'deleteSticker'),
        t('editor', 'deleteStickerBody'),
        [
          { text: t('common', 'cancel'), style: 'cancel' },
          {
            text: t('chatList', 'delete'),
            style: 'destructive',
            onPress: () => void deleteMySticker(uri).then(load),
          },
        ],
      ),
    ),
  };
}
