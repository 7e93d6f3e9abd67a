import { router } from 'expo-router';
import { type RefObject, useEffect, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { t } from '../../../i18n';
import { discardPicked } from '../../../media/mediaFolder';
import { mediaFrom } from '../../../media/mediaFrom';
import {
  documentFrom,
  DocumentTooLargeError,
  type PickedDocument,
} from '../../../media/pickDocument';
import { imageEditor } from '../../../platform/imageEditor';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import type { SharedFile } from '../../../platform/sharedContent.types';
import { showAlert } from '../../../store/dialogs';
import { useShareStore } from '../../../store/shareStore';
import { showToast } from '../../../store/toasts';
import { within } from '../../../utils/within';
import { findWhatsAppExportFile } from '../../import/chatImport';
import { documentItem, type PickedItem } from '../sending/sendFiles';
import type { Words } from '../sending/useDraft';
import { MAX_SELECTED } from './useSelection';

/** A slow cloud may have it. */
const LONGEST_LOOK_MS = 3_000;

const discardAll = (files: { uri: string }[]): void =>
  files.forEach(({ uri }) => void discardPicked(uri));

/**
 * Those to look at before they are sent. Drawings, scans and the like are pictures,
 * too, but not every phone can draw them.
 */
async function mediaAmong(files: SharedFile[]): Promise<SharedFile[]> {
  const undrawn = new Set<SharedFile>();
  const media = files.filter(({ mimeType }) =>
    /^(image|video)\//.test(mimeType),
  );
  async function look() {
    for (const file of media)
      if (!/^(video\/|image\/(jpeg|png|webp|gif)$)/.test(file.mimeType))
        await imageEditor.sizeAsync(file.uri).catch(() => undrawn.add(file));
  }
  await within(LONGEST_LOOK_MS, look());
  return media.filter((file) => !undrawn.has(file));
}

/** No more of them than are picked. */
function upToMost(files: SharedFile[]): SharedFile[] {
  if (files.length <= MAX_SELECTED) return files;
  showToast(t('gallery', 'maxSelected', { count: MAX_SELECTED }));
  discardAll(files.slice(MAX_SELECTED));
  return files.slice(0, MAX_SELECTED);
}

/** Tells of those that are too large, as when they are picked. */
function documentsFrom(files: SharedFile[]): PickedDocument[] {
  const refused: string[] = [];
  const documents = files.flatMap((file) => {
    try {
      return [documentFrom({ ...file, byteSize: file.size })];
    } catch (error) {
      if (!(error instanceof DocumentTooLargeError)) throw error;
      const { message } = error;
      refused.push(files.length > 1 ? `${file.name}\n${message}` : message);
      return [];
    }
  });
  if (refused.length > 0)
    showAlert(t('chat', 'cannotSendDocument'), refused.join('\n\n'));
  return documents;
}

type Options = {
  /** Something was shared, and this chat chosen for it. */
  isDue: boolean;
  chatName: string;
  words: RefObject<Words | null>;
  /** Other photos are looked at before they are sent. */
  isPreviewing: boolean;
  preview: (media: PickedMedia[]) => void;
  sendFiles: (items: PickedItem[]) => Promise<PickedItem[]>;
  onExport: (file: SharedFile) => void;
};

/** Takes what was shared with the application into the open chat. */
export function useSharedContent({
  isDue,
  chatName,
  words,
  isPreviewing,
  preview,
  sendFiles,
  onExport,
}: Options): void {
  const [media, setMedia] = useState<PickedMedia[]>([]);
  const [others, setOthers] = useState<SharedFile[]>([]);

  function offer(documents: PickedDocument[]): void {
    const [first] = documents;
    if (!first) return;
    const { name } = first;
    showAlert(
      documents.length === 1
        ? t('chat', 'sendFileQuestion', { name })
        : t('chat', 'sendFilesQuestion', { count: documents.length }),
      t('chat', 'toName', { name: chatName }),
      [
        {
          text: t('common', 'cancel'),
          style: 'cancel',
          onPress: () => discardAll(documents),
        },
        {
          text: t('chat', 'send'),
          onPress: () => void sendFiles(documents.map(documentItem)),
        },
      ],
    );
  }

  const takeIn = useStableCallback(async () => {
    // The next share into this chat is another one.
    router.setParams({ shared: undefined });
    const content = useShareStore.getState().take();
    if (!content) return;
    const { files, subject, text } = content;
    const exported = findWhatsAppExportFile(content);
    if (exported) {
      discardAll(files.filter((file) => file !== exported));
      return onExport(exported);
    }
    const said = [subject, text].filter((part) => part?.trim()).join('\n');
    if (said !== '') await words.current?.add(said.trim());
    const shown = await mediaAmong(files);
    const arrived = await mediaFrom(upToMost(shown));
    setMedia((waiting) => [...waiting, ...arrived]);
    setOthers((waiting) => [
      ...waiting,
      ...files.filter((file) => !shown.includes(file)),
    ]);
  });
  useEffect(() => {
    if (isDue && !isPreviewing) void takeIn();
  }, [isDue, isPreviewing, takeIn]);

  /** The text stands in the field by then, and can go along. */
  const show = useStableCallback(() => {
    preview(media);
    setMedia([]);
  });
  const ask = useStableCallback(() => {
    setOthers([]);
    offer(documentsFrom(others));
  });
  // One after another: neither may cover the other.
  useEffect(() => {
    if (isPreviewing) return;
    if (media.length > 0) show();
    else if (others.length > 0) ask();
  }, [isPreviewing, media, others, show, ask]);
}
