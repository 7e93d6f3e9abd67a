import type { FontSource } from 'expo-font';

/** Font files by the family name under which texts ask for them. */
export type FontFiles = Record<string, FontSource>;

export interface Fonts {
  readonly everywhere: FontFiles[];
  /** Read only where Arabic is. */
  readonly forArabic: FontFiles[];
  isLoaded(family: string): boolean;
  loadAsync(files: FontFiles): Promise<void>;
}
