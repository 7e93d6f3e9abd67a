import type { PhoneSound } from './phoneSound.types';

/** A browser sees to its headphones, and plays on while its page is hidden. */
export const phoneSound: PhoneSound = {
  onMustStop: () => () => undefined,
};
