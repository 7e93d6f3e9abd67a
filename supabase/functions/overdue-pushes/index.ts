import { sendTakenPushes } from '../_shared/takenPushes.ts';
import { call, requireScheduler } from '../_shared/project.ts';
import { serve } from '../_shared/serve.ts';

serve(async (request) => {
  await requireScheduler(request);
  await sendTakenPushes(await call('take_overdue_pushes'));
  return { ok: true };
});
