import type { Translate } from '../../../i18n/types';

type Typists = Record<string, 'typing' | 'recording'>;

/** Who writes or records right now, in words; null when nobody does. */
export function typingLabel(
  typists: Typists | undefined,
  /** Of a group, where it has to be said who. */
  names: Map<string, string> | null,
  t: Translate,
): string | null {
  const [first, ...others] = Object.entries(typists ?? {});
  if (!first) return null;
  const [userId, state] = first;
  const isRecording = state === 'recording';
  if (names && others.length > 0)
    return t('chat', 'peopleTyping', { count: others.length + 1 });
  const name = names?.get(userId)?.split(/\s/)[0];
  if (name)
    return t('chat', isRecording ? 'nameIsRecording' : 'nameIsTyping', {
      name,
    });
  return t('chatList', isRecording ? 'recording' : 'typing');
}
