import { pickFor } from '../utils/pickFor';

export type Gradient = readonly [string, string];

const AVATAR_GRADIENTS: readonly [Gradient, ...Gradient[]] = [
  ['#7A77F2', '#3A36DB'],
  ['#38BDF8', '#0A7EA4'],
  ['#3DD68C', '#0B7A45'],
  ['#B98AF9', '#7C3AED'],
  ['#FB923C', '#D4530A'],
  ['#FB7185', '#D61F4E'],
  ['#5B9BFF', '#0F4FD6'],
  ['#8FA3C2', '#4B6189'],
];

/** The colours behind somebody's initials: the same name, the same colours. */
export const getAvatarGradient = (name = ''): Gradient =>
  pickFor(name, AVATAR_GRADIENTS);
