import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';

import type { KeepAwake } from './keepAwake.types';

let lastTag = 0;

/** Each holder has a tag of its own: Android lets go with the last one. */
export const keepAwake: KeepAwake = () => {
  const tag = `wendral-${(lastTag += 1)}`;
  const isOn = activateKeepAwakeAsync(tag).catch(() => undefined);
  return () =>
    void isOn.then(() => deactivateKeepAwake(tag)).catch(() => undefined);
};
