import type { Page } from 'playwright-core';

export type Dropped = {
  files?: { name: string; mimeType: string; content: Buffer | string }[];
  text?: string;
};

/**
 * Holds something over the page that comes from outside. The returned function
 * lets it go there.
 */
export async function holdOver(
  page: Page,
  { files = [], text }: Dropped,
): Promise<() => Promise<void>> {
  const data = await page.evaluateHandle(
    async ({ sources, words }) => {
      const made = new DataTransfer();
      for (const { name, type, base64 } of sources) {
        const answer = await fetch(`data:;base64,${base64}`);
        made.items.add(new File([await answer.blob()], name, { type }));
      }
      if (words !== undefined) made.setData('text/plain', words);
      return made;
    },
    {
      sources: files.map(({ name, mimeType: type, content }) => ({
        ...{ name, type },
        base64: Buffer.from(content).toString('base64'),
      })),
      words: text,
    },
  );
  await page.dispatchEvent('body', 'dragover', { dataTransfer: data });
  return () => page.dispatchEvent('body', 'drop', { dataTransfer: data });
}

export async function drop(page: Page, dropped: Dropped): Promise<void> {
  const letGo = await holdOver(page, dropped);
  await letGo();
}
