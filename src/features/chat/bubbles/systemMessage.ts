import { callEntryLabel, parseCallEntry } from '../../../calls/callEntry';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { signedInUserId } from '../../../services/signedInUser';
import { lifetimeLabel } from '../lifetimes';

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
        ? t('bubble', 'disappearingOn', {
            who,
            time: lifetimeLabel(notice.seconds),
          })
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

/** A notice or a call's entry as words. */
export function systemSummary({ content, senderId }: Message): string {
  const call = parseCallEntry(content);
  return call
    ? callEntryLabel(call, senderId === signedInUserId())
    : formatSystemMessage(content);
}
