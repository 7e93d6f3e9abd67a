import { t } from '../i18n';
import type { PlainKey } from '../i18n/types';
import { permissions } from '../platform/permissions';
import type {
  Permission,
  PermissionState,
} from '../platform/permissions.types';
import { askPermissionPrimer } from '../store/permissionPrimers';
import type { IconName } from '../theme/iconName';
import { withAppLockHeld } from './appLockHold';
import { allowBackgroundForCalls, callsNeedBackground } from './callBackground';

type Explanation = {
  icons: readonly IconName[];
  primer: PlainKey<'permissions'>;
  /** For a permission that only the system's settings can still give. */
  settings: PlainKey<'permissions'>;
};

const explanations: Record<Permission, Explanation> = {
  microphone: {
    icons: ['mic', 'chatbubble'],
    primer: 'mic',
    settings: 'micSettings',
  },
  camera: {
    icons: ['camera', 'images'],
    primer: 'camera',
    settings: 'cameraSettings',
  },
  gallery: {
    icons: ['images', 'download'],
    primer: 'gallery',
    settings: 'gallerySettings',
  },
  location: {
    icons: ['location', 'chatbubble'],
    primer: 'location',
    settings: 'locationSettings',
  },
  notifications: {
    icons: ['chatbubble', 'notifications'],
    primer: 'notifications',
    settings: 'notificationsSettings',
  },
};

/** Says why, asks, and tells whether the permission is held at the end. */
async function ensure(permission: Permission): Promise<boolean> {
  const { icons, primer, settings } = explanations[permission];
  const { granted, canAskAgain } = await permissions
    .readAsync(permission)
    .catch((): PermissionState => ({ granted: false, canAskAgain: true }));
  if (granted) return true;
  if (!canAskAgain) {
    await offerSettings(icons, settings);
    return false;
  }
  const choice = await askPermissionPrimer({
    icons,
    message: t('permissions', primer),
  });
  if (choice !== 'continue') return false;
  return withAppLockHeld(() => permissions.requestAsync(permission)).then(
    (answer) => answer.granted,
    () => false,
  );
}

/** What is switched on there counts the next time the permission is needed. */
async function offerSettings(
  icons: readonly IconName[],
  text: PlainKey<'permissions'>,
): Promise<void> {
  const choice = await askPermissionPrimer({
    icons,
    message: t('permissions', text),
    continueLabel: t('permissions', 'settings'),
  });
  if (choice === 'continue')
    permissions.openSettingsAsync().catch(() => undefined);
}

export const ensureMicrophonePermission = () => ensure('microphone');
export const ensureCameraPermission = () => ensure('camera');
export const ensureMediaLibraryPermission = () => ensure('gallery');
export const ensureLocationPermission = () => ensure('location');
export const ensureNotificationPermission = () => ensure('notifications');

/** One card and one system request for everything that a call needs. */
export async function ensureCallPermissions(video: boolean): Promise<boolean> {
  const needed = video
    ? (['microphone', 'camera'] as const)
    : (['microphone'] as const);
  const missing: ('microphone' | 'camera')[] = [];
  for (const permission of needed)
    if (!(await permissions.readAsync(permission)).granted)
      missing.push(permission);
  if (missing.length === 0) return true;

  const needsBackground = callsNeedBackground();
  const calls = video ? 'videoCalls' : 'calls';
  const choice = await askPermissionPrimer({
    icons: video ? ['call', 'mic', 'videocam'] : ['call', 'mic'],
    message: t('permissions', needsBackground ? `${calls}Background` : calls),
  });
  if (choice !== 'continue') return false;

  const answers = await withAppLockHeld(() =>
    permissions.requestForCallAsync(missing),
  );
  const refused = answers.filter(({ granted }) => !granted);
  if (refused.length === 0 && needsBackground) await allowBackgroundForCalls();
  if (refused.some(({ canAskAgain }) => !canAskAgain))
    await offerSettings(['call', 'mic'], 'callsSettings');
  return refused.length === 0;
}
