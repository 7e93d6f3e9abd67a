import { IBMPlexSansArabic_700Bold } from '@expo-google-fonts/ibm-plex-sans-arabic/700Bold';
import { PlusJakartaSans_700Bold } from '@expo-google-fonts/plus-jakarta-sans/700Bold';
import { PlusJakartaSans_800ExtraBold } from '@expo-google-fonts/plus-jakarta-sans/800ExtraBold';
import Ionicons from '@expo/vector-icons/Ionicons';

import { fonts } from '../platform/fonts';
import type { FontFiles } from '../platform/fonts.types';
import { layoutDirection } from '../platform/layoutDirection';

/**
 * For the start, once the language is known. Texts without their font are drawn
 * in the system's, so a missing file must not hold anything up.
 */
export async function loadFonts(): Promise<void> {
  const files: FontFiles[] = [
    { PlusJakartaSans_700Bold },
    { PlusJakartaSans_800ExtraBold },
    Ionicons.font,
    ...(layoutDirection.isRtl() ? [{ IBMPlexSansArabic_700Bold }] : []),
  ];
  await Promise.all(
    files.map((file) =>
      fonts.loadAsync(file).catch((error: unknown) => {
        console.warn('[theme] Font not loaded:', error);
      }),
    ),
  );
}
