import { fonts } from '../platform/fonts';
import { layoutDirection } from '../platform/layoutDirection';
import { within } from '../utils/within';

/** A browser may have to fetch them: after this the screen doesn't wait. */
const PATIENCE_MS = 1_500;

/**
 * For the start, once the language is known. Texts without their font are drawn
 * in the system's, so a slow or missing file must not hold anything up.
 */
export async function loadFonts(): Promise<void> {
  const files = layoutDirection.isRtl()
    ? [...fonts.everywhere, ...fonts.forArabic]
    : fonts.everywhere;
  const loaded = Promise.all(
    files.map((file) =>
      fonts.loadAsync(file).catch((error: unknown) => {
        console.warn('[theme] Font not loaded:', error);
      }),
    ),
  );
  await within(PATIENCE_MS, loaded);
}
