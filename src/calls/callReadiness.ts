import { t } from '../i18n';
import { callDevice } from '../platform/callDevice';
import { notifications } from '../platform/notifications';
import { permissions } from '../platform/permissions';
import {
  askForBackground,
  backInApp,
  callsNeedBackground,
  takeTurnToAskAboutCalls,
} from '../services/callBackground';
import { ensureNotificationPermission } from '../services/permissions';
import { askPermissionPrimer } from '../store/permissionPrimers';

/** What lets a phone ring that lies there with its screen off. */
export type CallReadiness = {
  notifications: boolean;
  fullScreen: boolean;
  battery: boolean;
};

/** Where there are none, nobody can switch them on. */
async function areNotificationsAllowed(): Promise<boolean> {
  if (!notifications.isAvailable) return true;
  return permissions.readAsync('notifications').then(
    ({ granted }) => granted,
    () => true,
  );
}

export const getCallReadiness = async (): Promise<CallReadiness> => ({
  notifications: await areNotificationsAllowed(),
  fullScreen: callDevice.canUseFullScreenIntent(),
  battery: !callsNeedBackground(),
});

export const isCallReady = (readiness: CallReadiness): boolean =>
  readiness.notifications && readiness.fullScreen && readiness.battery;

/** Goes through what is missing, until the person has had enough. */
export async function fixCallReadiness(): Promise<void> {
  const { fullScreen, battery, ...allowed } = await getCallReadiness();
  if (!allowed.notifications && !(await ensureNotificationPermission())) return;
  if (!fullScreen) {
    const choice = await askPermissionPrimer({
      icons: ['call', 'phone-portrait'],
      message: t('permissions', 'fullScreen'),
    });
    if (choice !== 'continue') return;
    if (callDevice.openFullScreenIntentSettings() && !battery)
      await backInApp();
  }
  if (battery) return;
  const choice = await askPermissionPrimer({
    icons: ['call', 'battery-charging'],
    message: t('permissions', 'battery'),
  });
  if (choice === 'continue') await askForBackground();
}

/** Once in several days, for whoever allows notifications. */
export async function askForFullScreenCallsIfNeeded(): Promise<void> {
  if (isCallReady(await getCallReadiness()) || !takeTurnToAskAboutCalls())
    return;
  await fixCallReadiness();
}
