import type { ReactNode } from 'react';

import { withPhoneNumbersInOrder } from '../../../messages/textDirection';
import { withFewAccents } from '../../../utils/fewAccents';
import { withCustomEmoji } from '../emoji/EmojiGlyph';

/** A person's words as they are read, to stand inside another text. */
export const shownText = (text: string): ReactNode =>
  withCustomEmoji(withPhoneNumbersInOrder(withFewAccents(text)));

/** More than two lines hold on any screen. */
export const LONGEST_PREVIEW = 600;

/** The beginning of a text, for where there is room for a line or two. */
export const shownPreview = (text: string): ReactNode =>
  shownText(text.slice(0, LONGEST_PREVIEW));
