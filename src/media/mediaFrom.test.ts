import { afterEach, expect, test, vi } from 'vitest';

import { imageEditor } from '../platform/imageEditor';
import { mediaFrom } from './mediaFrom';

afterEach(() => void vi.useRealTimers());

test('many photos of a slow phone are there after a moment, measured or not', async () => {
  vi.useFakeTimers();
  const measured = { width: 4, height: 3 };
  vi.spyOn(imageEditor, 'sizeAsync').mockImplementation(
    () => new Promise((resolve) => setTimeout(resolve, 1_000, measured)),
  );
  const files = Array.from({ length: 20 }, (_, place) => ({
    ...{ uri: `content://photos/${place}`, name: `${place}.jpg` },
    ...{ mimeType: 'image/jpeg', size: 1 },
  }));

  const picked = mediaFrom(files);
  await vi.advanceTimersByTimeAsync(4_000);
  const media = await Promise.race([picked, null]);
  expect(media?.map(({ uri }) => uri)).toEqual(files.map(({ uri }) => uri));
  expect(media?.[0]).toMatchObject(measured);
  expect(media?.at(-1)).toMatchObject({ width: null, kind: 'image' });
});
