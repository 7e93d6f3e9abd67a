import { periodicTask } from '../platform/periodicTask';
import { pushes } from '../platform/pushes';

export const PUSH_TASK = 'ovu-notification-quick-reply';
export const BACKGROUND_SEND_TASK = 'ovu-background-send';

// The system may start the script for one of these alone: each loads what it
// needs, and no screen.
pushes.defineTask(PUSH_TASK, async (delivery) => {
  const { receive } = await import('../features/notifications/arrival');
  await receive(delivery);
});

periodicTask.define(BACKGROUND_SEND_TASK, async () => {
  const { processQueueOnce } = await import('../sync/messageQueue');
  await processQueueOnce();
});
