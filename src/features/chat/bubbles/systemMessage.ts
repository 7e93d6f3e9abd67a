import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';

const LIFETIMES: Record<number, PlainKey<'chat'>> = {
  3_600: 'hour1',
  86_400: 'hours24',
  604_800: 'days7',
  2_592_000: 'days30',
};

const MEMBER_EVENTS = {
  member_added: 'joined',
  member_removed: 'removed',
  member_left: 'left',
} as const;

type Notice = Partial<
  Record<
    'event' | 'kind' | 'user_name' | 'actor_name' | 'target_username',
    string
  >
> & { seconds?: number };

function readNotice(content: string): Notice | null {
  try {
    return JSON.parse(content);
  } catch {
    return null;
  }
}

function lifetime(seconds: number): string {
  const known = LIFETIMES[seconds];
  return known ? t('chat', known) : t('bubble', 'aWhile');
}

/** The line that a notice of the system gives, other than one about a call. */
export function formatSystemMessage(content: string | null): string {
  const notice = readNotice(content ?? '');
  switch (notice?.event) {
    case 'security_notice':
      return t(
        'bubble',
        notice.kind === 'linked_device' ? 'linkedDevice' : 'codeChanged',
        { who: notice.user_name || t('bubble', 'aContact') },
      );
    case 'disappearing_changed': {
      const who = notice.actor_name || t('bubble', 'someone');
      return notice.seconds
        ? t('bubble', 'disappearingOn', { who, time: lifetime(notice.seconds) })
        : t('bubble', 'disappearingOff', { who });
    }
    case 'member_added':
    case 'member_removed':
    case 'member_left':
      return t('bubble', MEMBER_EVENTS[notice.event], {
        name: notice.target_username || t('bubble', 'someone'),
      });
    default:
      return content ?? '';
  }
}
