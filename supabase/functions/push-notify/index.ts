import { call, requireCaller } from '../_shared/project.ts';
import { type Push, sendPushes } from '../_shared/pushes.ts';
import { Refusal, serve } from '../_shared/serve.ts';

/** A label names a kind of message, such as "Photo"; texts never come here. */
const LONGEST_LABEL = 100;

type Body = {
  kind?: unknown;
  conversationId?: unknown;
  messageId?: unknown;
  preview?: unknown;
  epoch?: unknown;
};

type Address = {
  title: string;
  targets: { user_id: string; token: string }[];
} | null;

/** What a push of each kind carries besides its receiver. */
function compose(body: Body, title: string): Omit<Push, 'to'> {
  const data = {
    kind: String(body.kind),
    conversationId: String(body.conversationId),
  };
  if (body.kind === 'key_request')
    return { data: { ...data, epoch: String(body.epoch) } };
  const label = typeof body.preview === 'string' ? body.preview : '';
  return {
    title,
    body: label.slice(0, LONGEST_LABEL) || 'New message',
    sound: 'default',
    channelId: 'messages',
    categoryId: 'MESSAGE_REPLY',
    data: { ...data, messageId: String(body.messageId) },
  };
}

serve(async (request) => {
  const sender = await requireCaller(request);
  const body = (await request.json()) as Body;
  if (body.kind !== 'message' && body.kind !== 'key_request')
    throw new Refusal('There is no such push.');

  const address = await call<Address>('address_push', {
    sender,
    target_conversation: body.conversationId,
    push_kind: body.kind,
    target_message: body.messageId ?? null,
  });
  if (!address) throw new Refusal('You are not in this chat.', 403);

  const push = compose(body, address.title);
  await sendPushes(
    address.targets.map(({ token, user_id }) => ({
      ...push,
      to: token,
      data: { ...push.data, recipientId: user_id },
    })),
  );
  return { ok: true };
});
