import type { DeviceAuth } from './deviceAuth.types';
import { showSystemDialog, spoken } from './systemDialog.web';

/** A page can't reach the lock of the device, so whoever sits there answers. */
export const deviceAuth: DeviceAuth = {
  isSetUpAsync: async () => true,
  async authenticateAsync({ prompt, cancel }) {
    const answer = await showSystemDialog({
      title: prompt,
      message: spoken(
        'A phone would ask for your fingerprint, face or PIN.',
        'سيطلب الهاتف هنا بصمتك أو وجهك أو رمز PIN.',
      ),
      accept: spoken('Confirm', 'تأكيد'),
      refuse: cancel,
    });
    return answer !== null;
  },
};
