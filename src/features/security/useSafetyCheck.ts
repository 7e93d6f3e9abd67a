import { useEffect, useMemo, useRef, useState } from 'react';

import { t } from '../../i18n';
import { followChat } from '../../services/chatChanges';
import { useNetworkStore } from '../../store/networkStore';
import { showToast } from '../../store/toasts';
import { coalesced } from '../../utils/coalesced';
import { sameData } from '../../utils/sameData';
import { readSafetyCheck, type SafetyCheck } from './safetyCheck';

/** What was known of the same phone a moment ago holds without a connection, too. */
function withLastMark(
  next: SafetyCheck | null,
  last: SafetyCheck | null | undefined,
): SafetyCheck | null {
  if (next?.isVerified !== null || !sameData(next.phone, last?.phone))
    return next;
  return { ...next, isVerified: last?.isVerified ?? null };
}

/** Undefined until it is read, null when there is no such phone any more. */
export function useSafetyCheck(deviceId: string) {
  const [check, setCheck] = useState<SafetyCheck | null>();
  const reload = useMemo(() => {
    const read = coalesced(async () => {
      const next = await readSafetyCheck(deviceId);
      setCheck((last) => withLastMark(next, last));
    });
    return () =>
      read().catch((error: unknown) =>
        console.warn('[security] Could not read the numbers:', error),
      );
  }, [deviceId]);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  useEffect(() => void reload(), [reload, backOnlineAt]);

  // It tells when somebody has a new phone or new keys.
  const chat = check?.chat;
  useEffect(
    () => (chat ? followChat(chat, () => void reload()) : undefined),
    [reload, chat],
  );

  const number = check?.number;
  const who = check?.person?.displayName ?? '';
  const compared = useRef(number);
  useEffect(() => {
    // Two people may be in the middle of it.
    if (compared.current && number && compared.current !== number)
      showToast(t('bubble', 'codeChanged', { who }));
    compared.current = number;
  }, [number, who]);

  return { check, reload };
}
