import type { MessageTask } from '../../../database/records';
import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { unassignTodo } from '../../todo/todoService';
import type { NameOf } from '../openChat/useChatDetails';

async function unassign({ id }: MessageTask): Promise<void> {
  try {
    await unassignTodo(id);
    showToast(t('chat', 'taskUnassigned'), 'success');
  } catch (error) {
    console.warn('[Conversation] Could not unassign a task:', error);
    showToast(t('chat', 'unassignFailed'), 'error');
  }
}

function whoseTask({ assigneeId, done }: MessageTask, nameOf: NameOf): string {
  const name = nameOf(assigneeId) ?? t('chat', 'someone');
  return t('chat', done ? 'taskDoneFor' : 'taskFor', { name });
}

/** A message is a task only once. Who gave it can take it back. */
export function explainExistingTask(
  task: MessageTask,
  ownUserId: string,
  nameOf: NameOf,
): void {
  const { assigneeId, done, ownerId } = task;
  const isOwner = ownerId === ownUserId;
  const whose =
    assigneeId === ownUserId
      ? t('chat', done ? 'taskDoneForYou' : 'taskForYou')
      : whoseTask(task, nameOf);
  showAlert(
    t('chat', done ? 'taskDone' : 'alreadyTask'),
    isOwner ? whose : `${whose} ${t('chat', 'onlyGiver')}`,
    isOwner
      ? [
          { text: t('chat', 'ok'), style: 'cancel' },
          {
            text: t('todo', 'unassign'),
            style: 'destructive',
            onPress: () => void unassign(task),
          },
        ]
      : [],
  );
}
