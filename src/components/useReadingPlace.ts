import type { RefObject } from 'react';
import type { View } from 'react-native';

/** Phones read rows out as they are laid out. */
export const useReadingPlace = (
  _row: RefObject<View | null>,
  _place: number,
): void => undefined;

/** For a list that begins at its lower end: by this ReadingOrder.kt knows it. */
export const invertedList = { inverted: true, nativeID: 'inverted-list' };
