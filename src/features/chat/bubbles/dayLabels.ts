import { formatMessageDateGroup, startOfDay } from '../../../utils/date';

const MOST = 4_000;

/** Asked for every drawn row and both its neighbours, so each is made once. */
const labels = new Map<string, string>();
let today = { begins: 0, ends: 0 };

/** "Today", "Yesterday" or the date that stands above a day's messages. */
export function dayLabelFor(createdAt: string): string {
  const now = Date.now();
  if (now < today.begins || now >= today.ends || labels.size > MOST) {
    labels.clear();
    const date = new Date(now);
    today = {
      begins: startOfDay(date).getTime(),
      ends: startOfDay(date, -1).getTime(),
    };
  }
  let label = labels.get(createdAt);
  if (label === undefined) {
    label = formatMessageDateGroup(createdAt);
    labels.set(createdAt, label);
  }
  return label;
}

export const sameChatDay = (a: string, b: string): boolean =>
  dayLabelFor(a) === dayLabelFor(b);
