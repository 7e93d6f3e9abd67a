import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import type { StatusAudience } from '../status';

/** In the order in which they are offered. */
export const AUDIENCE_LABELS = {
  everyone: 'everyone',
  close_friends: 'closeFriends',
  only: 'only',
  except: 'except',
} as const satisfies Record<StatusAudience, PlainKey<'statusPrivacy'>>;

export const AUDIENCES = Object.keys(AUDIENCE_LABELS) as StatusAudience[];

export const isAudience = (value: unknown): value is StatusAudience =>
  AUDIENCES.some((audience) => audience === value);

export const audienceLabel = (audience: StatusAudience): string =>
  t('statusPrivacy', AUDIENCE_LABELS[audience]);

/** The choice in a few words; while nobody can tell it, what there is to choose. */
export function audienceSummary(
  audience: StatusAudience | null,
  { length: count }: string[],
): string {
  if (audience === null) return t('statusPrivacy', 'whoCanSee');
  if (audience === 'only')
    return count === 1
      ? t('statusPrivacy', 'onlyOne')
      : t('statusPrivacy', 'onlyMany', { count });
  if (audience === 'except')
    return count === 0
      ? t('statusPrivacy', 'everyone')
      : t('statusPrivacy', 'exceptCount', { count });
  return audienceLabel(audience);
}
