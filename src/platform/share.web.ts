import type { Share } from './share.types';

export const share: Share = {
  async textAsync(text) {
    // Missing in most browsers on a computer.
    if ('share' in navigator) {
      await navigator.share({ text });
      return 'offered';
    }
    await (navigator as Navigator).clipboard.writeText(text);
    return 'copied';
  },
  smsAsync: async () => {
    throw new Error('A browser sends no text messages');
  },
};
