import type { CSSProperties, SyntheticEvent } from 'react';

import type { LibraryItem } from '../../../../platform/photoLibrary.types';

const FADE_MS = 100;

const filling: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'cover',
};

const fadeIn = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) =>
  void currentTarget.animate([{ opacity: 0 }, { opacity: 1 }], FADE_MS);

/** The ground shows instead of the browser's mark for a broken picture. */
const hide = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) => {
  currentTarget.style.visibility = 'hidden';
};

/** One element: a grid of the phone's image views is slow to scroll here. */
export function LibraryPicture({ item }: { item: LibraryItem }) {
  return (
    <img
      key={item.id}
      src={item.uri}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={fadeIn}
      onError={hide}
      style={filling}
    />
  );
}
