import { Platform, type TextStyle } from 'react-native';

export const LABEL_SIZE = 30;

/** Arabic letters reach far above and below their line. */
const LINE = 1.4;

export const lineHeightOf = (fontSize: number) => Math.round(fontSize * LINE);

/** Of words on a photo, from the moment in which they are typed. */
export const labelLook = (fontSize: number): TextStyle => ({
  fontSize,
  lineHeight: lineHeightOf(fontSize),
  fontWeight: '800',
  textAlign: 'center',
  textShadowColor: 'rgba(0,0,0,0.5)',
  textShadowOffset: { width: 0, height: 1 },
  textShadowRadius: 4,
  ...(Platform.OS === 'android' && { includeFontPadding: false }),
});
