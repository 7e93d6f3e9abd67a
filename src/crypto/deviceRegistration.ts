import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { requireUserId } from '../services/signedInUser';
import { registerCurrentDevice } from './deviceService';
import { IdentityKeyService } from './IdentityKeyService';

const registration = keptUntilSignOut(async () => {
  requireUserId();
  await registerCurrentDevice();
  await IdentityKeyService.syncWithBackend();
});

/**
 * Makes this device known, with its keys. Before, nobody can hand it a chat key.
 * Once a start is enough: later calls only do something after a failure.
 */
export const ensureDeviceRegistered = registration.get;
