import type { RefObject } from 'react';
import type { View } from 'react-native';

/** Phones read rows out as they stand on the screen. */
export const useReadingPlace = (
  _row: RefObject<View | null>,
  _place: number,
): void => undefined;
