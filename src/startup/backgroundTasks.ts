import { registerCallKeepAliveTask } from '../calls/keepAlive';
import { runAutoBackupIfDue } from '../features/backup/autoBackup';
import { receive } from '../features/notifications/arrival';
import { periodicTask } from '../platform/periodicTask';
import { pushes } from '../platform/pushes';
import { BACKGROUND_SEND_TASK, PUSH_TASK } from '../services/taskNames';
import { sendInBackground } from '../sync/backgroundSend';

// The system may start the script for one of these alone. Modules run when they
// are first used: each task runs what it needs, and no screen.
pushes.defineTask(PUSH_TASK, (delivery) => receive(delivery));
periodicTask.define(BACKGROUND_SEND_TASK, () =>
  sendInBackground((deadlineAt) => runAutoBackupIfDue({ deadlineAt })),
);
registerCallKeepAliveTask();
