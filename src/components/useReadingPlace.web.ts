import { type RefObject, useLayoutEffect } from 'react';
import type { View } from 'react-native';

/**
 * Keyboards and screen readers come to the rows of a list by `place`. Otherwise they
 * would take them as the page has them: a list puts another row into what it has
 * drawn, and begins a chat with its newest message.
 */
export function useReadingPlace(
  row: RefObject<View | null>,
  place: number,
): void {
  useLayoutEffect(() => {
    // In browsers a view is its element.
    const element = row.current as unknown as HTMLElement | null;
    element?.style.setProperty('reading-order', String(place));
    element?.parentElement?.style.setProperty('reading-flow', 'source-order');
  }, [row, place]);
}

/** For a list that begins at its lower end. Its rows say themselves where they stand. */
export const invertedList = { inverted: true };
