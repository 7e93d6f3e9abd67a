type Placeholder = { bg: string; text: string };

export const AVATAR_PALETTES: readonly {
  light: Placeholder;
  dark: Placeholder;
}[] = [
  {
    light: { bg: '#E6E5FB', text: '#2C29B3' },
    dark: { bg: '#22208A', text: '#C9C7FF' },
  },
  {
    light: { bg: '#E6FBFF', text: '#0B92B5' },
    dark: { bg: '#0A4757', text: '#7FE3FF' },
  },
  {
    light: { bg: '#E9FBF2', text: '#00A557' },
    dark: { bg: '#07422A', text: '#6FE3AC' },
  },
  {
    light: { bg: '#F3EEFF', text: '#8F37FF' },
    dark: { bg: '#3A1470', text: '#C9A6FF' },
  },
  {
    light: { bg: '#FFF4E6', text: '#E07B00' },
    dark: { bg: '#5C3200', text: '#FFC170' },
  },
  {
    light: { bg: '#FFECF1', text: '#FF164B' },
    dark: { bg: '#6B0A22', text: '#FF8FA6' },
  },
  {
    light: { bg: '#E8F1FF', text: '#0754E8' },
    dark: { bg: '#0A2A66', text: '#8FB6FF' },
  },
  {
    light: { bg: '#EDF2F8', text: '#60779D' },
    dark: { bg: '#24364F', text: '#AFC1D8' },
  },
];

export const AVATAR_GRADIENTS: readonly (readonly [string, string])[] = [
  ['#7A77F2', '#3A36DB'],
  ['#38BDF8', '#0A7EA4'],
  ['#3DD68C', '#0B7A45'],
  ['#B98AF9', '#7C3AED'],
  ['#FB923C', '#D4530A'],
  ['#FB7185', '#D61F4E'],
  ['#5B9BFF', '#0F4FD6'],
  ['#8FA3C2', '#4B6189'],
];

/** The same text always gets the same place in the table. */
function chosenBy<Entry>(table: readonly Entry[], seed = ''): Entry {
  let hash = 0;
  for (let index = 0; index < seed.length; index += 1)
    hash = (Math.imul(hash, 31) + seed.charCodeAt(index)) | 0;
  // The remainder is below the table's length.
  return table[Math.abs(hash) % table.length] as Entry;
}

export function getAvatarColor(seed?: string, dark = false): Placeholder {
  const { light, dark: darkColors } = chosenBy(AVATAR_PALETTES, seed);
  return dark ? darkColors : light;
}

export const getAvatarGradient = (seed?: string): readonly [string, string] =>
  chosenBy(AVATAR_GRADIENTS, seed);
