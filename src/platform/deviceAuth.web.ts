import type { DeviceAuth } from './deviceAuth.types';
import { showSystemDialog } from './systemDialog.web';

/** A page can't reach the lock of the device, so whoever sits there answers. */
export const deviceAuth: DeviceAuth = {
  isSetUpAsync: async () => true,
  async authenticateAsync({ prompt, cancel }) {
    const answer = await showSystemDialog({
      title: prompt,
      message: 'A phone would ask for your fingerprint, face or PIN.',
      accept: 'Unlock',
      refuse: cancel,
    });
    return answer !== null;
  },
};
