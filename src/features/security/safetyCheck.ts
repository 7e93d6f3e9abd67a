import { IdentityKeyService } from '../../crypto/IdentityKeyService';
import {
  askForPhoneOf,
  knownPhoneOf,
  type Phone,
} from '../../crypto/peoplesPhones';
import { VerificationService } from '../../crypto/VerificationService';
import { findSharedChat } from '../../database/dao/groupMembersDao';
import { readPinnedDevices } from '../../database/dao/pinnedDevicesDao';
import { getLocalProfile } from '../../database/dao/profilesDao';
import type { Profile } from '../../services/backendRows';
import { within } from '../../utils/within';

/** People who stand beside each other needn't wait for a bad connection. */
const PATIENCE_MS = 4_000;

export type SafetyCheck = {
  phone: Phone;
  person: Profile | null;
  /** Changes with the phone's key, and when the person has a new phone. */
  number: string;
  /** Null where nobody can tell without a connection. */
  isVerified: boolean | null;
  /** In which it shows that something has changed. */
  chat: string | null;
};

/** Of the phone that the owner of this device uses now; null when there is none. */
export async function readSafetyCheck(
  deviceId: string,
): Promise<SafetyCheck | null> {
  const userId = (await readPinnedDevices([deviceId])).get(deviceId)?.userId;
  if (userId === undefined) return null;
  const chat = await findSharedChat(userId);
  const answer =
    chat === null
      ? null
      : await within(
          PATIENCE_MS,
          askForPhoneOf(userId, chat).then((phone) => ({ phone })),
        );
  const phone = answer ? answer.phone : await knownPhoneOf(userId);
  if (phone === null) return null;
  const own = await IdentityKeyService.getOrGenerateKeys();
  return {
    phone,
    person: await getLocalProfile(userId),
    number: await VerificationService.computeSafetyNumber(
      own.kxPublicKey,
      phone.kxPublicKey,
    ),
    isVerified:
      answer &&
      (await within(PATIENCE_MS, VerificationService.isDeviceVerified(phone))),
    chat,
  };
}
