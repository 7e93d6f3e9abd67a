import { fileHandle, files, readFile } from './files.web';
import { throwIfAborted } from './throwIfAborted';
import type { VideoCutter } from './videoCutter.types';
import type { CutAnswer, CutOrder } from './videoCutWorker.web';

async function cutBesideThePage(
  order: CutOrder,
  signal: AbortSignal,
): Promise<number> {
  const worker = new Worker(
    new URL('./videoCutWorker.web', window.location.href),
  );
  const stop = () => worker.postMessage('stop');
  signal.addEventListener('abort', stop);
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<CutAnswer>) =>
        'error' in data ? reject(data.error) : resolve(data.durationMs);
      worker.onerror = ({ message }) => reject(new Error(message));
      worker.postMessage(order);
    });
  } finally {
    signal.removeEventListener('abort', stop);
    worker.terminate();
  }
}

export const videoCutter: VideoCutter = {
  isSupported: typeof VideoEncoder === 'function',
  async cutAsync(uri, cut, signal) {
    const made = `${files.cacheFolder}cut-${crypto.randomUUID()}.mp4`;
    try {
      const durationMs = await cutBesideThePage(
        { video: await readFile(uri), cut, to: await fileHandle(made, true) },
        signal,
      );
      throwIfAborted(signal);
      const info = await files.infoAsync(made);
      return { uri: made, durationMs, byteSize: info?.size ?? 0 };
    } catch (error) {
      await files.removeAsync(made);
      throw error;
    }
  },
};
