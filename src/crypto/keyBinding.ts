import { bindingOf, checkEpoch } from './formats';

/** Until then a device that signs may still hand out copies made before. */
export const UNSIGNED_GRACE_MS = 3_600_000;

/** Signed by each device: this key-exchange key is mine. */
export const kxBindingMessage = (deviceId: string, kxPublicKey: string) =>
  bindingOf('keyExchange', deviceId, kxPublicKey);

/** Signed with each wrapped key: this is that chat's key, for that device. */
export function wrapBindingMessage(
  conversationId: string,
  epoch: number,
  recipientDeviceId: string,
  wrappedKey: string,
): string {
  checkEpoch(epoch);
  return bindingOf(
    'wrap',
    conversationId,
    epoch,
    recipientDeviceId,
    wrappedKey,
  );
}

/** Ed25519 in Base64 has 86 letters. */
export const looksLikeSignature = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 80 && value.length <= 100;

/** Throws when one of the three is malformed. */
export type SignatureCheck = (
  signature: string,
  message: string,
  publicKey: string,
) => boolean;

function isSignedBy(
  check: SignatureCheck,
  signature: string,
  message: () => string,
  publicKey: string,
): boolean {
  try {
    return check(signature, message(), publicKey);
  } catch {
    return false;
  }
}

/** Null for a device that doesn't sign: an application from before signatures. */
export function kxBindingState(
  check: SignatureCheck,
  device: {
    deviceId: string;
    kxPublicKey: string | null;
    signingPublicKey: string | null;
    kxSignature: string | null;
  },
): boolean | null {
  const { deviceId, kxPublicKey, signingPublicKey, kxSignature } = device;
  if (!kxSignature) return null;
  if (!kxPublicKey || !signingPublicKey || !looksLikeSignature(kxSignature))
    return false;
  const message = () => kxBindingMessage(deviceId, kxPublicKey);
  return isSignedBy(check, kxSignature, message, signingPublicKey);
}

export type Verdict = { trusted: boolean; reason: string };

const trusted = (reason: string): Verdict => ({ trusted: true, reason });
export const refused = (reason: string): Verdict => ({
  trusted: false,
  reason,
});

/** Whether the device that is said to have wrapped this key really did. */
export function judgeWrappedKey(
  check: SignatureCheck,
  copy: {
    conversationId: string;
    epoch: number;
    recipientDeviceId: string;
    wrappedKey: string;
    signature: string | null;
    createdAt: string | null;
    creatorSigningKey: string | null;
    creatorSignsSince: string | null;
  },
): Verdict {
  const { signature, creatorSigningKey, creatorSignsSince } = copy;
  if (!signature) {
    const signsFrom = creatorSignsSince
      ? Date.parse(creatorSignsSince) + UNSIGNED_GRACE_MS
      : Infinity;
    // A missing or unreadable time is not before anything.
    return signsFrom === Infinity ||
      Date.parse(copy.createdAt ?? '') <= signsFrom
      ? trusted('unsigned copy from an app before key signing')
      : refused('unsigned copy from a device that signs');
  }
  if (!creatorSigningKey) return refused('signed by an unknown device');
  if (!looksLikeSignature(signature)) return refused('malformed signature');
  const message = () =>
    wrapBindingMessage(
      copy.conversationId,
      copy.epoch,
      copy.recipientDeviceId,
      copy.wrappedKey,
    );
  return isSignedBy(check, signature, message, creatorSigningKey)
    ? trusted('signature verified')
    : refused('signature does not verify');
}
