import { Platform, type TextStyle } from 'react-native';

export const LABEL_SIZE = 30;
/** Arabic letters reach far above and below their line. */
export const LABEL_LINE = 42;

/** Of words on a photo, from the moment in which they are typed. */
export const labelLook: TextStyle = {
  fontSize: LABEL_SIZE,
  lineHeight: LABEL_LINE,
  fontWeight: '800',
  textAlign: 'center',
  textShadowColor: 'rgba(0,0,0,0.5)',
  textShadowOffset: { width: 0, height: 1 },
  textShadowRadius: 4,
  ...(Platform.OS === 'android' && { includeFontPadding: false }),
};
