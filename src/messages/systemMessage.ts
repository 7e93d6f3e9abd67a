import type { Message } from '../database/records';
import { t } from '../i18n';
import { callEntryLabel, parseCallEntry } from '../services/callEntry';
import { signedInUserId } from '../services/signedInUser';
import { readNotice } from '../sync/noticeNames';
import { leftToRight } from '../utils/leftToRight';
import { lifetimeLabel } from './lifetimes';

const MEMBER_EVENTS = {
  member_added: ['joined', 'youJoined'],
  member_removed: ['removed', 'youRemoved'],
  member_left: ['left', 'youLeft'],
} as const;

/** The line that a notice of the system gives, other than one about a call. */
export function formatSystemMessage(content: string | null): string {
  const notice = readNotice(content);
  switch (notice?.event) {
    case 'security_notice':
      return t(
        'bubble',
        notice.kind === 'linked_device' ? 'linkedDevice' : 'codeChanged',
        { who: notice.user_name || t('bubble', 'aContact') },
      );
    case 'disappearing_changed': {
      const who = notice.name || notice.actor_name || t('bubble', 'someone');
      const { seconds, is_own: isOwn } = notice;
      if (!seconds)
        return isOwn
          ? t('bubble', 'youDisappearingOff')
          : t('bubble', 'disappearingOff', { who });
      const time = lifetimeLabel(seconds);
      return isOwn
        ? t('bubble', 'youDisappearingOn', { time })
        : t('bubble', 'disappearingOn', { who, time });
    }
    case 'member_added':
    case 'member_removed':
    case 'member_left': {
      const [theirs, own] = MEMBER_EVENTS[notice.event];
      if (notice.is_own) return t('bubble', own);
      const username = notice.target_username;
      return t('bubble', theirs, {
        name:
          notice.name ||
          (username ? leftToRight(`@${username}`) : t('bubble', 'someone')),
      });
    }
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
