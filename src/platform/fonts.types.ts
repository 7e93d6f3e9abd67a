import type { FontSource } from 'expo-font';

/** Font files by the family name under which texts ask for them. */
export type FontFiles = Record<string, FontSource>;

export interface Fonts {
  loadAsync(files: FontFiles): Promise<void>;
}
