import type { EncryptedPhone } from './encryptedPhone';

type Device = Parameters<EncryptedPhone['wrapKey']>[1];

/** What a member's own client can make: every device gets another key. */
export async function makeEpoch(
  member: EncryptedPhone,
  chat: string,
  { epoch, devices }: { epoch: number; devices: Device[] },
): Promise<void> {
  const keys = [];
  for (const device of devices) {
    const copy = await wrongCopy(member, { chat, epoch }, device);
    keys.push({
      device_id: device.deviceId,
      wrapped_key: copy.wrappedKey,
      signature: copy.signature,
    });
  }
  await member.call('store_conversation_session_keys', {
    target_conversation: chat,
    target_epoch: epoch,
    calling_device: await member.getCurrentDeviceId(),
    keys,
  });
}

/** Opens on that device, and holds a key of nobody else's. */
export async function wrongCopy(
  { sodium, wrapKey }: EncryptedPhone,
  { chat, epoch }: { chat: string; epoch: number },
  device: Device,
) {
  const key = sodium.randomBytes(32);
  const copy = await wrapKey({ conversationId: chat, epoch, key }, device);
  if (!copy) throw new Error('This device has no key of its own');
  return copy;
}

export async function deviceOf(phone: EncryptedPhone): Promise<Device> {
  await phone.ensureDeviceRegistered();
  const { kxPublicKey } = await phone.IdentityKeyService.getOrGenerateKeys();
  return { deviceId: await phone.getCurrentDeviceId(), kxPublicKey };
}

/** Moves the chat to a key that is another one on each device. */
export async function spoilNextKey(
  member: EncryptedPhone,
  chat: string,
): Promise<void> {
  const devices = await member.usableMemberDevices(chat);
  // The first is taken, and the refusal names the next one.
  const epoch = await makeEpoch(member, chat, { epoch: 1, devices }).catch(
    ({ details }) => Number(details),
  );
  if (!epoch) throw new Error('The server names no number');
  await makeEpoch(member, chat, { epoch, devices });
  await member.call('advance_conversation_epoch', {
    target_conversation: chat,
    new_epoch: epoch,
  });
}
