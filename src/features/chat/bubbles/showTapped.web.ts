import { flushSync } from 'react-dom';

import { inACall } from '../../../services/callActivity';
import type { showTapped as showTappedOnPhone } from './showTapped';

export const isSeenFirst = true;

/** As the viewer draws it. */
const WHOLE = `position: fixed; inset: 0; width: 100%; height: 100%;
  object-fit: contain; background: #000`;

/** Building the screen takes longer than drawing the photo, which then stays. */
export const showTapped: typeof showTappedOnPhone = (address, openScreen) => {
  const photo = new Image();
  photo.src = address ?? '';
  // One that the chat hasn't drawn would come later; a call lies over the viewer.
  if (!photo.complete || photo.naturalWidth === 0 || inACall())
    return openScreen();
  photo.alt = '';
  photo.decoding = 'sync';
  photo.style.cssText = WHOLE;
  document.body.append(photo);
  requestAnimationFrame(() =>
    setTimeout(() => {
      // Nothing is drawn in between.
      photo.remove();
      flushSync(openScreen);
    }),
  );
};
