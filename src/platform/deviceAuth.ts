import {
  authenticateAsync,
  getEnrolledLevelAsync,
  SecurityLevel,
} from 'expo-local-authentication';

import type { DeviceAuth } from './deviceAuth.types';

export const deviceAuth: DeviceAuth = {
  isSetUpAsync: async () =>
    (await getEnrolledLevelAsync()) !== SecurityLevel.NONE,
  async authenticateAsync({ prompt, cancel }) {
    const answer = await authenticateAsync({
      promptMessage: prompt,
      cancelLabel: cancel,
      disableDeviceFallback: false,
    });
    return answer.success;
  },
};
