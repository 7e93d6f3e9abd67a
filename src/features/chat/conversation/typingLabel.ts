import type { Translate } from '../../../i18n/types';
import type { Typists } from '../../../sync/presence';
import { firstWord } from '../../../utils/firstWord';

/**
 * What the others do right now, in words; null for nothing. `nameOf`: given where
 * it isn't clear who it is.
 */
export function typingLabel(
  typists: Typists | undefined,
  t: Translate,
  nameOf?: (userId: string) => string | null,
): string | null {
  const [first, ...others] = Object.entries(typists ?? {});
  if (!first) return null;
  const [userId, state] = first;
  if (nameOf && others.length > 0)
    return t('chat', 'peopleTyping', { count: others.length + 1 });
  const name = firstWord(nameOf?.(userId) ?? '');
  if (!name) return t('chatList', state);
  return t('chat', state === 'typing' ? 'nameIsTyping' : 'nameIsRecording', {
    name,
  });
}
