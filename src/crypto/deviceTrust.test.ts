import { expect, test } from 'vitest';

import type { PinnedDevice } from '../database/dao/pinnedDevicesDao';
import { type DeviceIdentity, meetDevice } from './deviceTrust';
import {
  judgeWrappedKey,
  kxBindingMessage,
  kxBindingState,
} from './keyBinding';

const signature = 's'.repeat(86);

test('a wrapped key is believed when its maker signed it for this device', () => {
  // Stands for Ed25519: the one right signature of the one right text.
  const check = (given: string, message: string, publicKey: string) =>
    given === signature &&
    publicKey === 'maker' &&
    message === 'wendral-wrap-v1\nchat\n2\nme\nwrapped';
  const copy = {
    conversationId: 'chat',
    epoch: 2,
    recipientDeviceId: 'me',
    wrappedKey: 'wrapped',
    signature: signature as string | null,
    createdAt: '2026-12-01T10:00:00+00:00',
    creatorSigningKey: 'maker' as string | null,
    creatorSignsSince: null as string | null,
  };
  const cases: [Partial<typeof copy>, string][] = [
    [{}, 'signature verified'],
    [{ conversationId: 'other' }, 'signature does not verify'],
    [{ epoch: 3 }, 'signature does not verify'],
    [{ epoch: 0 }, 'signature does not verify'],
    [{ recipientDeviceId: 'you' }, 'signature does not verify'],
    [{ wrappedKey: 'swapped' }, 'signature does not verify'],
    [{ creatorSigningKey: 'another' }, 'signature does not verify'],
    [{ creatorSigningKey: null }, 'signed by an unknown device'],
    [{ signature: 'short' }, 'malformed signature'],
    [{ signature: null }, 'unsigned copy from an app before key signing'],
    [
      { signature: null, creatorSignsSince: '2026-12-01T09:00:00Z' },
      'unsigned copy from an app before key signing',
    ],
    [
      { signature: null, creatorSignsSince: '2026-12-01T08:59:59Z' },
      'unsigned copy from a device that signs',
    ],
    [
      {
        signature: null,
        creatorSignsSince: '2026-12-01T09:00:00Z',
        createdAt: 'once',
      },
      'unsigned copy from a device that signs',
    ],
  ];
  for (const [change, reason] of cases)
    expect(judgeWrappedKey(check, { ...copy, ...change }), reason).toEqual({
      reason,
      trusted: /^(signature verified|unsigned copy from an app)/.test(reason),
    });
});

test('a device has to vouch for its key, if it vouches at all', () => {
  const device = {
    deviceId: 'd',
    kxPublicKey: 'kx',
    signingPublicKey: 'sign',
    kxSignature: signature,
  };
  const check = (_: string, message: string) =>
    message === kxBindingMessage('d', 'kx');
  expect(kxBindingState(check, device)).toBe(true);
  expect(kxBindingState(check, { ...device, kxSignature: null })).toBeNull();
  for (const change of [
    { kxPublicKey: 'swapped' },
    { kxPublicKey: null },
    { signingPublicKey: null },
    { kxSignature: 's'.repeat(79) },
  ])
    expect(kxBindingState(check, { ...device, ...change })).toBe(false);
});

test('people are told once when a device is new or has changed', () => {
  const device: DeviceIdentity = {
    deviceId: 'd',
    userId: 'omar',
    platform: 'android',
    signingPublicKey: 'sign',
    kxPublicKey: 'kx',
    kxSignature: signature,
  };
  const meet = (
    pinned: PinnedDevice | null,
    change: Partial<DeviceIdentity>,
    day: number,
    knowsUser = true,
  ) =>
    meetDevice(
      { pinned, knowsUser },
      { ...device, ...change },
      change.kxSignature === undefined,
      `2026-12-0${day}T00:00:00.000Z`,
    );

  const first = meet(null, {}, 1, false);
  expect(first.change).toBeNull();
  expect(meet(null, {}, 1).change).toBe('new_device');
  expect(meet(null, { platform: 'web' }, 1).change).toBe('linked_device');
  expect(meet(first.pinned, {}, 2)).toEqual(first);

  const changed = meet(first.pinned, { signingPublicKey: 'new' }, 3);
  expect(changed).toMatchObject({
    change: 'key_changed',
    pinned: { signingPublicKey: 'new', kxPublicKey: 'kx' },
  });
  expect(
    meet(changed.pinned, { signingPublicKey: 'new' }, 4).change,
  ).toBeNull();

  // It doesn't sign any more: what it makes unsigned from now on is refused.
  const silent = meet(first.pinned, { kxSignature: null }, 5);
  expect(silent).toMatchObject({
    change: 'key_changed',
    pinned: { signsSince: first.pinned.signsSince },
  });
  expect(meet(silent.pinned, { kxSignature: null }, 6).change).toBeNull();
});
