import { t } from '../../../i18n';
import { answerOf } from '../../../services/serverAnswer';
import { serverNow } from '../../../services/serverClock';
import { requireStill, signedInUserId } from '../../../services/signedInUser';
import { supabase } from '../../../services/supabase';
import { untilAnswered } from '../../../services/untilAnswered';
import { showToast } from '../../../store/toasts';
import {
  forgetStatus,
  type NotedStatus,
  unsettledStatuses,
} from './notedStatuses';
import { typedWords } from './typedWords';

const DAY_MS = 24 * 60 * 60 * 1_000;

async function isThere(id: string): Promise<boolean> {
  const answer = await supabase.from('statuses').select('content').eq('id', id);
  const [status] = answerOf<{ content: string }[]>(answer);
  if (status) typedWords.forget(status.content);
  return status !== undefined;
}

/** Whether its author is to learn that it wasn't posted. */
async function settle({ id, fate, notedAt }: NotedStatus): Promise<boolean> {
  if (fate === 'awaited' && (await isThere(id))) return false;
  // What is still on its way comes to nothing, too.
  answerOf(await supabase.rpc('withdraw_status', { status: id }));
  // Later nobody knows any more: it may have had its day.
  const isOver = serverNow().getTime() - Date.parse(notedAt) >= DAY_MS;
  return fate !== 'unwanted' && !isOver;
}

const settling = untilAnswered(async () => {
  const user = signedInUserId();
  if (user === null) return;
  for (const status of unsettledStatuses(user)) {
    const isMissed = await settle(status);
    requireStill(user);
    forgetStatus(user, status.id);
    if (isMissed) showToast(t('updates', 'postFailed'), 'error');
  }
});

export const settleStatuses = settling.run;

/** Sees to what was being shared when the application ended. */
export const startSettlingStatuses = settling.start;
