import type { KeepAwake } from './keepAwake.types';

export const keepAwake: KeepAwake = () => () => undefined;
