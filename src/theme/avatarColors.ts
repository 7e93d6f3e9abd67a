const AVATAR_GRADIENTS: readonly (readonly [string, string])[] = [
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
export function getAvatarGradient(name = ''): readonly [string, string] {
  let hash = 0;
  for (let index = 0; index < name.length; index += 1)
    hash = (Math.imul(hash, 31) + name.charCodeAt(index)) | 0;
  const chosen = AVATAR_GRADIENTS[Math.abs(hash) % AVATAR_GRADIENTS.length];
  return chosen as readonly [string, string]; // The index is below the length.
}
