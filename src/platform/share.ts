import { Linking, Share as SystemShare } from 'react-native';

import type { Share } from './share.types';

export const share: Share = {
  async textAsync(text) {
    await SystemShare.share({ message: text });
    return 'offered';
  },
  async smsAsync(number, text) {
    await Linking.openURL(`sms:${number}?body=${encodeURIComponent(text)}`);
  },
};
