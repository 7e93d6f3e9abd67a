import type { AudioModeDoor } from './audioMode.types';

/** The browser's own business. */
export const audioMode: AudioModeDoor = { setAsync: async () => undefined };
