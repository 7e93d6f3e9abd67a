import type { MessageTask } from '../../../database/records';
import { t } from '../../../i18n';
import { firstWord } from '../../../utils/firstWord';
import type { NameOf } from '../openChat/useChatDetails';

/** Whose task a message is, where there is little room. */
export function taskLabel(
  { assigneeId, done }: MessageTask,
  ownUserId: string,
  nameOf: NameOf,
): string {
  if (assigneeId === ownUserId)
    return t('chat', done ? 'taskDoneYouShort' : 'taskForYouShort');
  const who = firstWord(nameOf(assigneeId) ?? t('chat', 'someone'));
  return t('chat', done ? 'taskDoneShort' : 'taskForShort', { who });
}
