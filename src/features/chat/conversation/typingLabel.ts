import type { Translate } from '../../../i18n/types';
import type { Typists } from '../../../sync/presence';

/** What the other person does right now, in words; null for nothing. */
export function typingLabel(
  typists: Typists | undefined,
  t: Translate,
): string | null {
  const [state] = Object.values(typists ?? {});
  return state ? t('chatList', state) : null;
}
