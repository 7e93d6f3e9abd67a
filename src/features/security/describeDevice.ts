import type { Device } from '../../crypto/deviceService';
import { t } from '../../i18n';
import type { IconName } from '../../theme/iconName';

const MINUTE_MS = 60_000;

type Kind = { icon: IconName; label: string };

export function kindOf({ platform, deviceName }: Device): Kind {
  if (platform === 'web' || /^(wendral web|browser)/i.test(deviceName))
    return { icon: 'desktop-outline', label: t('devicesScreen', 'browser') };
  if (platform === 'ios') return { icon: 'logo-apple', label: 'iPhone' };
  return { icon: 'logo-android', label: 'Android' };
}

/** A clock that is ahead of this phone's makes nobody active in the future. */
export function sinceActive(
  lastActiveAt: string | null,
  now = Date.now(),
): string | null {
  const time = Date.parse(lastActiveAt ?? '');
  if (Number.isNaN(time)) return null;
  const minutes = Math.floor((now - time) / MINUTE_MS);
  if (minutes < 1) return t('devicesScreen', 'activeNow');
  if (minutes < 60) return t('devicesScreen', 'minutesAgo', { count: minutes });
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return t('devicesScreen', 'hoursAgo', { count: hours });
  const days = Math.floor(hours / 24);
  return t('devicesScreen', 'daysAgo', { count: days });
}
