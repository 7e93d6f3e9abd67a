import { Platform } from 'react-native';

import { textAlignOf } from '../messages/textDirection';

/** A phone's field grows with its text and begins on its side by itself. */
export const fittingField = (text: string): object | false =>
  Platform.OS === 'web' && {
    fieldSizing: 'content',
    '--hint-space': 'nowrap',
    textAlign: textAlignOf(text),
  };
