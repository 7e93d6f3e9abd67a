import { beforeAll, expect, test } from 'vitest';

import { newPhone } from '../../../test/phone';

const described = (end: string) =>
  `v=0\r\na=group:BUNDLE 0\r\nm=audio 9 x\r\na=fingerprint:sha-256 ${end}\r\n`;

const OFFER = described('AA:01');
const ANSWER = described('BB:02');

const load = async () => ({
  ...(await import('./privacyProof')),
  ...(await import('../../crypto/deviceService')),
  ...(await import('../../crypto/IdentityKeyService')),
});

let omar: Awaited<ReturnType<typeof load>>;
let signed: string;

beforeAll(async () => {
  omar = await newPhone('omar').start(load);
  signed = await omar.signDescription(ANSWER, { reader: 'amal', offer: OFFER });
});

async function holds(sdp: string, reader = 'amal', offer = OFFER) {
  const keys = await omar.IdentityKeyService.getOrGenerateKeys();
  const device = {
    deviceId: await omar.getCurrentDeviceId(),
    userId: 'omar',
    platform: 'android',
    signingPublicKey: keys.signingPublicKey,
    kxPublicKey: keys.kxPublicKey,
    kxSignature: null,
  };
  return omar.isSignedByOneOf([device], sdp, { reader, offer });
}

test('a description holds only as its phone has signed it', async () => {
  expect(await holds(signed)).toBe(true);
  const meddled = {
    'not signed': holds(ANSWER),
    'another end': holds(signed.replace('BB:02', 'CC:03')),
    'a second end': holds(`${signed}a=fingerprint:sha-256 CC:03\r\n`),
    'meant for somebody else': holds(signed, 'huda'),
    'an answer to another offer': holds(signed, 'amal', described('CC:03')),
  };
  for (const [what, held] of Object.entries(meddled))
    expect(await held, what).toBe(false);
});
