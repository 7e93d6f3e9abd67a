import {
  fadeIn,
  filling,
  hideBroken,
} from '../../../../components/fillingPicture.web';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';

const FADE_MS = 100;

/** One element: a grid of the phone's image views is slow to scroll here. */
export function LibraryPicture({ item }: { item: LibraryItem }) {
  return (
    <img
      key={item.id}
      src={item.uri}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={(event) => fadeIn(event.currentTarget, FADE_MS)}
      onError={(event) => hideBroken(event.currentTarget)}
      style={filling}
    />
  );
}
