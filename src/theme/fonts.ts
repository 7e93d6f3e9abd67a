import { everywhere, forArabic } from '../platform/fontFiles';
import { fonts } from '../platform/fonts';
import { layoutDirection } from '../platform/layoutDirection';

/**
 * For the start, once the language is known. Texts without their font are drawn
 * in the system's, so a missing file must not hold anything up.
 */
export async function loadFonts(): Promise<void> {
  const files = layoutDirection.isRtl()
    ? [...everywhere, ...forArabic]
    : everywhere;
  await Promise.all(
    files.map((file) =>
      fonts.loadAsync(file).catch((error: unknown) => {
        console.warn('[theme] Font not loaded:', error);
      }),
    ),
  );
}
