import type { PhoneSound } from './phoneSound.types';

const nothing = () => () => undefined;

/** A browser sees to both, and plays on while its page is hidden. */
export const phoneSound: PhoneSound = {
  onMustStop: nothing,
  quietOthers: nothing,
};
