import { t } from '../i18n';

const OUTCOMES = ['completed', 'declined', 'busy', 'missed'] as const;

/** What a chat says about a call that was made in it. */
export type CallEntry = {
  callType: 'voice' | 'video';
  outcome: (typeof OUTCOMES)[number];
  /** Seconds. */
  duration: number;
};

export function parseCallEntry(
  content: string | null | undefined,
): CallEntry | null {
  if (!content?.includes('"call"')) return null;
  try {
    const entry = JSON.parse(content);
    if (entry?.event !== 'call') return null;
    return {
      callType: entry.call_type === 'video' ? 'video' : 'voice',
      outcome: OUTCOMES.find((one) => one === entry.outcome) ?? 'missed',
      duration: Math.max(0, Math.floor(Number(entry.duration) || 0)),
    };
  } catch {
    return null;
  }
}

/** Somebody tried to reach this person in vain. */
export const isMissedCall = (entry: CallEntry, isOwn: boolean): boolean =>
  !isOwn && entry.outcome !== 'completed';

/** `isOwn`: the person who reads it made the call. */
export function callEntryLabel(entry: CallEntry, isOwn: boolean): string {
  const { callType, outcome, duration } = entry;
  const isVideo = callType === 'video';
  if (isMissedCall(entry, isOwn))
    return t('callEntry', isVideo ? 'missedVideo' : 'missedVoice');
  const kind = t('call', isVideo ? 'videoCall' : 'voiceCall');
  if (outcome !== 'completed')
    return `${kind} · ${t('callEntry', outcome === 'missed' ? 'noAnswer' : outcome)}`;
  const seconds = String(duration % 60).padStart(2, '0');
  return `${kind} · ${Math.floor(duration / 60)}:${seconds}`;
}
