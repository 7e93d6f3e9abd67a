import type { OpenRingtone } from './ringtone.types';

/** For tests: how many sound now. */
export const ringing = { count: 0 };

export const openRingtone: OpenRingtone = () => ({
  async playAsync() {
    ringing.count += 1;
  },
  close() {
    ringing.count -= 1;
  },
});
