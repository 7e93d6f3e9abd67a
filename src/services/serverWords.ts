import { t } from '../i18n';
import { messages } from '../i18n/en/messages';
import type { PlainKey } from '../i18n/types';

// `Object.keys` forgets which they are.
const known = Object.keys(messages.serverWords) as PlainKey<'serverWords'>[];

/** The server says it in English. What it says seldom stays so. */
export function inReadersWords(reason: string): string {
  const name = known.find((each) => messages.serverWords[each] === reason);
  if (name) return t('serverWords', name);
  const [start = '', end = ''] =
    messages.serverWords.joinsNoGroups.split('{{name}}');
  if (!reason.startsWith(start) || !reason.endsWith(end)) return reason;
  return t('serverWords', 'joinsNoGroups', {
    name: reason.slice(start.length, -end.length),
  });
}
