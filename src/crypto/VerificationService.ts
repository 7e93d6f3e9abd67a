import { sodium } from '../platform/sodium';
import { answerOf } from '../services/serverAnswer';
import { requireUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { bindingOf } from './formats';
import { IdentityKeyService } from './IdentityKeyService';
import type { Phone } from './peoplesPhones';

const GROUPS = 6;
const DIGITS = 4;

/**
 * Goes when either key of the phone changes. The server keeps it and must not be
 * able to make it up, so it is this phone's own signature.
 */
const fingerprintOf = ({ deviceId, signingPublicKey, kxPublicKey }: Phone) =>
  IdentityKeyService.signDetached(
    bindingOf('compared', deviceId, signingPublicKey ?? '', kxPublicKey),
  );

export const VerificationService = {
  /** The same on both phones, whichever key comes first. */
  async computeSafetyNumber(
    kxPublicKey: string,
    otherKxPublicKey: string,
  ): Promise<string> {
    await sodium.ready;
    const hash = sodium.hash([kxPublicKey, otherKxPublicKey].sort().join(''));
    const { buffer, byteOffset } = hash;
    const numbers = new DataView(buffer, byteOffset);
    return Array.from({ length: GROUPS }, (_, group) =>
      String(numbers.getUint16(2 * group) % 10 ** DIGITS).padStart(DIGITS, '0'),
    ).join('-');
  },

  async verifyDevice(phone: Phone): Promise<void> {
    answerOf(
      await supabase.from('safety_number_verifications').upsert({
        verifier_user_id: requireUserId(),
        target_device_id: phone.deviceId,
        verified_fingerprint: await fingerprintOf(phone),
      }),
    );
  },

  /** Fails where the server can't be asked: that says nothing about the phone. */
  async isDeviceVerified(phone: Phone): Promise<boolean> {
    const marks = answerOf(
      await supabase
        .from('safety_number_verifications')
        .select('verified_fingerprint')
        .eq('target_device_id', phone.deviceId)
        .retry(false),
    );
    return marks[0]?.verified_fingerprint === (await fingerprintOf(phone));
  },

  async clearVerification({ deviceId }: Phone): Promise<void> {
    answerOf(
      await supabase
        .from('safety_number_verifications')
        .delete()
        .eq('target_device_id', deviceId),
    );
  },
};
