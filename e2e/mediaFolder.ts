import type { JSHandle, Page } from 'playwright-core';

/** Where a phone keeps the files of its chats; for what runs in its page. */
export const mediaFolder = (
  page: Page,
): Promise<JSHandle<FileSystemDirectoryHandle>> =>
  page.evaluateHandle(async () => {
    const root = await navigator.storage.getDirectory();
    const create = { create: true };
    const documents = await root.getDirectoryHandle('documents', create);
    return documents.getDirectoryHandle('wendral-media', create);
  });
