import { useEffect, useEffectEvent, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { t } from '../../../i18n';
import {
  captureFromCamera,
  pickMultipleFromLibrary,
} from '../../../media/mediaPickers';
import {
  DocumentRefusedError,
  pickDocument,
} from '../../../media/pickDocument';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import { showAlert } from '../../../store/dialogs';
import {
  documentItem,
  mediaItem,
  type PickedItem,
} from '../composer/sendFiles';
import type { AttachOption } from './AttachOptions';
import type { ReadyToSend } from './MultiSendPreview';

/** By then the sheet is gone: some systems open nothing over what closes. */
const CLOSE_DELAY_MS = 250;
/** By then it is covered; sooner, the chat would flash up. */
const COVERED_MS = 400;

type Options = {
  sendFiles: (items: PickedItem[]) => Promise<void>;
  /** Into the field of the chat. */
  writeMore: (words: string) => void;
};

/** What is picked for a chat, up to its way out. */
export function useAttaching({ sendFiles, writeMore }: Options) {
  const [isOpen, setIsOpen] = useState(false);
  const [chosen, setChosen] = useState<AttachOption | null>(null);
  const [picked, setPicked] = useState<{
    items: PickedMedia[];
    hd: boolean;
  } | null>(null);

  function preview(items: PickedMedia[], hd = false): void {
    if (items.length > 0) setPicked({ items, hd });
  }

  async function sendDocument(): Promise<void> {
    try {
      const document = await pickDocument();
      if (document) await sendFiles([documentItem(document)]);
    } catch (error) {
      console.warn('[Conversation] Could not pick a document:', error);
      showAlert(
        t('chat', 'cannotSendDocument'),
        error instanceof DocumentRefusedError
          ? error.message
          : t('chat', 'documentUnreadable'),
      );
    }
  }

  async function run(option: AttachOption): Promise<void> {
    switch (option) {
      case 'gallery':
        return preview(await pickMultipleFromLibrary());
      case 'camera': {
        const photo = await captureFromCamera('photo');
        return preview(photo ? [photo] : []);
      }
      case 'document':
        return sendDocument();
    }
  }
  const runChosen = useEffectEvent((option: AttachOption) => {
    setChosen(null);
    void run(option);
  });
  useEffect(() => {
    if (!chosen) return;
    const timer = setTimeout(runChosen, CLOSE_DELAY_MS, chosen);
    return () => clearTimeout(timer);
  }, [chosen]);

  useEffect(() => {
    if (!picked) return;
    const timer = setTimeout(setIsOpen, COVERED_MS, false);
    return () => clearTimeout(timer);
  }, [picked]);

  function close(): void {
    setIsOpen(false);
    setPicked(null);
  }
  function select(option: AttachOption): void {
    setIsOpen(false);
    setChosen(option);
  }

  return {
    isOpen,
    setIsOpen,
    select,
    takePhoto: useStableCallback(() => {
      if (isOpen) select('camera');
      else void run('camera');
    }),
    picked,
    pick: preview,
    cancel: close,
    send({ items, caption, hd, viewOnce }: ReadyToSend): void {
      close();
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
  };
}
