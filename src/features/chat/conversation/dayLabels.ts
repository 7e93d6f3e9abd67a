import { formatMessageDateGroup } from '../../../utils/date';

const MOST = 4_000;

/** Asked for every drawn row and both its neighbours, so each is made once. */
const labels = new Map<string, string>();
let madeOn = '';

/** "Today", "Yesterday" or the date that stands above a day's messages. */
export function dayLabelFor(createdAt: string): string {
  const today = new Date().toDateString();
  if (today !== madeOn || labels.size > MOST) {
    labels.clear();
    madeOn = today;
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
