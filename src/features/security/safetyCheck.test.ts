import { expect, test } from 'vitest';

import { encryptedPhone } from '../../../test/encryptedPhone';

type Settings = Parameters<typeof encryptedPhone>[1];

async function person(name: string, settings?: Settings) {
  const phone = await encryptedPhone(name, settings);
  const app = {
    ...phone,
    ...(await import('./safetyCheck')),
    ...(await import('../../crypto/peoplesPhones')),
    ...(await import('../../crypto/VerificationService')),
  };
  await phone.ensureDeviceRegistered();
  return app;
}

test('two people read the same number, and a mark holds for both keys of a phone', async () => {
  const amal = await person('amal');
  const omar = await person('omar');
  // Used last, and no phone.
  const computer = await person('computer', { linkedTo: omar });
  await computer.supabase
    .from('devices')
    .update({ platform: 'web' })
    .eq('id', await computer.getCurrentDeviceId());
  const chat = String(
    await amal.call('create_direct_conversation', { other_user: omar.userId }),
  );
  for (const [one, other] of [
    [amal, omar],
    [omar, amal],
  ] as const) {
    await one.learnChat(chat);
    await one.rememberDirectPeer(chat, other.userId);
  }

  const phone = await amal.askForPhoneOf(omar.userId, chat);
  const deviceId = await omar.getCurrentDeviceId();
  expect(phone).toMatchObject({ deviceId });
  const check = () => amal.readSafetyCheck(deviceId);
  const theirs = await omar.askForPhoneOf(amal.userId, chat);
  const first = await check();
  expect(first).toMatchObject({ isVerified: false });
  expect(first?.number).toMatch(/^\d{4}(-\d{4}){5}$/);
  expect((await omar.readSafetyCheck(theirs!.deviceId))?.number).toBe(
    first?.number,
  );

  const own = await omar.IdentityKeyService.getOrGenerateKeys();
  const other = await computer.IdentityKeyService.getOrGenerateKeys();
  const keys = {
    target_device: deviceId,
    signing_public_key: own.signingPublicKey,
    kx_public_key: own.kxPublicKey,
  };
  for (const change of [
    { signing_public_key: other.signingPublicKey },
    { kx_public_key: other.kxPublicKey },
  ]) {
    await amal.VerificationService.verifyDevice((await check())!.phone);
    expect(await check()).toMatchObject({ isVerified: true });
    await omar.call(
      'register_device_identity_keys',
      Object.assign(keys, change),
    );
    expect(await check()).toMatchObject({ isVerified: false });
  }
  expect((await check())?.number).not.toBe(first?.number);

  amal.setFate(() => 'is lost');
  expect(await check()).toMatchObject({ isVerified: null });
});
