import type { Share } from './share.types';

const isChangeOfMind = (error: unknown) =>
  error instanceof DOMException && error.name === 'AbortError';

export const share: Share = {
  async textAsync(text) {
    // Missing in most browsers on a computer.
    if ('share' in navigator) {
      await navigator.share({ text }).catch((error: unknown) => {
        if (!isChangeOfMind(error)) throw error;
      });
      return 'offered';
    }
    await (navigator as Navigator).clipboard.writeText(text);
    return 'copied';
  },
  smsAsync: async () => {
    throw new Error('A browser sends no text messages');
  },
};
