import type { CSSProperties } from 'react';

/** What the browser's own picture element needs to fill what it stands in. */
export const filling: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'cover',
};

export const fadeIn = (image: HTMLElement, duration: number) =>
  void image.animate([{ opacity: 0 }, { opacity: 1 }], duration);

/** The ground shows instead of the browser's mark for a broken picture. */
export const hideBroken = (image: HTMLImageElement) => {
  image.style.visibility = 'hidden';
};
