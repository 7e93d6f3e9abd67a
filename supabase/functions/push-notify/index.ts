import { sendTakenPushes } from '../_shared/takenPushes.ts';
import { call, requireCaller } from '../_shared/project.ts';
import { sendPushes } from '../_shared/pushes.ts';
import { Refusal, serve } from '../_shared/serve.ts';

type Body = {
  kind?: unknown;
  conversationId?: unknown;
  messageId?: unknown;
  epoch?: unknown;
};

type Target = { user_id: string; token: string };

async function requestKey(sender: string, body: Body): Promise<void> {
  const targets = await call<Target[] | null>('address_key_request', {
    sender,
    target_conversation: body.conversationId,
  });
  if (!targets) throw new Refusal('You are not in this chat.', 403);
  await sendPushes(
    targets.map(({ token, user_id }) => ({
      to: token,
      data: {
        kind: 'key_request',
        conversationId: String(body.conversationId),
        epoch: String(body.epoch),
        recipientId: user_id,
      },
    })),
  );
}

serve(async (request) => {
  const sender = await requireCaller(request);
  const body = (await request.json()) as Body;
  switch (body.kind) {
    case 'message':
      // Nothing, when it isn't the sender's or others were faster.
      await sendTakenPushes(
        await call('take_message_push', { sender, message: body.messageId }),
      );
      break;
    case 'key_request':
      await requestKey(sender, body);
      break;
    default:
      throw new Refusal('There is no such push.');
  }
  return { ok: true };
});
