import type { ReactNode } from 'react';

import { withCustomEmoji } from '../emoji/EmojiGlyph';
import { withPhoneNumbersInOrder } from './textDirection';

/** A person's words as they are read, to stand inside another text. */
export const shownText = (text: string): ReactNode =>
  withCustomEmoji(withPhoneNumbersInOrder(text));
