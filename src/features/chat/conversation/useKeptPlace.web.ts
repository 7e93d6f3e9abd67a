import type { useKeptPlace as useKeptPlaceOnPhone } from './useKeptPlace';

/** A browser keeps it by itself. */
export const useKeptPlace: typeof useKeptPlaceOnPhone = () => ({
  noteContentHeight: () => undefined,
});
