import type { TextStyle } from 'react-native';

import { withoutAccentRoom } from '../../theme/tokens';

export const LABEL_SIZE = 30;
/** Arabic letters reach far above and below their line. */
export const LABEL_LINE = 42;

const LINE_SHARE = LABEL_LINE / LABEL_SIZE;

/** Words and emoji on a photo, at any size. */
export const labelLetters = (size: number) => ({
  fontSize: size,
  lineHeight: size * LINE_SHARE,
  fontWeight: '800' as const,
  textAlign: 'center' as const,
  ...withoutAccentRoom,
});

/** Light words stay readable on a light photo. */
export const labelShadow: TextStyle = {
  textShadowColor: 'rgba(0,0,0,0.5)',
  textShadowOffset: { width: 0, height: 1 },
  textShadowRadius: 4,
};

/** Of words on a photo, from the moment in which they are typed. */
export const labelLook: TextStyle = {
  ...labelLetters(LABEL_SIZE),
  ...labelShadow,
};
