import type { FontSource } from 'expo-font';

/** Font files by the family name under which texts ask for them. */
export type FontFiles = Record<string, FontSource>;

export interface Fonts {
  /** The value of a `fontFamily`: the first family that has the letters. */
  stack(...families: [string, ...string[]]): string;
  loadAsync(files: FontFiles): Promise<void>;
}
