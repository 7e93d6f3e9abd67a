import type { TransferOptions } from './files.types';
import { throwIfAborted } from './throwIfAborted';

/** The older kind of request: only that one tells how much has left. */
export async function upload(
  body: Blob,
  url: string,
  { headers = {}, onProgress, signal }: TransferOptions = {},
): Promise<{ status: number; body: string }> {
  throwIfAborted(signal);
  const request = new XMLHttpRequest();
  const abort = () => request.abort();
  signal?.addEventListener('abort', abort);
  try {
    return await new Promise((resolve, reject) => {
      request.open('POST', url);
      for (const [name, value] of Object.entries(headers))
        request.setRequestHeader(name, value);
      if (onProgress)
        request.upload.onprogress = ({ loaded, total }) =>
          onProgress(loaded, total);
      request.onload = () =>
        resolve({ status: request.status, body: request.responseText });
      request.onerror = () => reject(new TypeError('The upload broke off'));
      request.onabort = () =>
        reject(new DOMException('The upload was ended', 'AbortError'));
      request.send(body);
    });
  } finally {
    signal?.removeEventListener('abort', abort);
  }
}
