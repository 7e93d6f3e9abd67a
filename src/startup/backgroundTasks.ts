import { receive } from '../features/notifications/arrival';
import { periodicTask } from '../platform/periodicTask';
import { pushes } from '../platform/pushes';
import { processQueueOnce } from '../sync/messageQueue';

export const PUSH_TASK = 'ovu-notification-quick-reply';
export const BACKGROUND_SEND_TASK = 'ovu-background-send';

// The system may start the script for one of these alone. Modules run when they
// are first used: each task runs what it needs, and no screen.
pushes.defineTask(PUSH_TASK, (delivery) => receive(delivery));
periodicTask.define(BACKGROUND_SEND_TASK, () => processQueueOnce());
