import type { ViewStyle } from 'react-native';

/**
 * Lies below a picture, which may be see-through: photos leave on white. As wide as
 * the picture, it would be seen as a line around a dark one.
 */
export const pictureGround: ViewStyle = {
  position: 'absolute',
  top: 1,
  bottom: 1,
  left: 1,
  right: 1,
  backgroundColor: '#FFFFFF',
};
