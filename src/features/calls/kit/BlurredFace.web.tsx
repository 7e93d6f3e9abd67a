import { useEffect, useRef } from 'react';

import { filling } from '../../../components/fillingPicture.web';

const FADE_MS = 240;
const SIDE = 160;

function paint(canvas: HTMLCanvasElement, picture: CanvasImageSource) {
  const context = canvas.getContext('2d');
  if (!context) return;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
}

type Props = { uri: string; blur: number };

/**
 * Drawn with a few large points that flow into each other: the browser's own blur
 * costs more the larger the window is.
 */
export function BlurredFace({ uri, blur }: Props) {
  const shown = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const picture = new Image();
    picture.onload = () => {
      if (!shown.current) return;
      const colours = document.createElement('canvas');
      colours.width = colours.height = Math.round((3 * SIDE) / blur);
      paint(colours, picture);
      paint(shown.current, colours);
      shown.current.animate([{ opacity: 0 }, { opacity: 1 }], FADE_MS);
    };
    picture.src = uri;
    return () => {
      picture.onload = null;
    };
  }, [uri, blur]);
  return <canvas ref={shown} width={SIDE} height={SIDE} style={filling} />;
}
