import { useEffect, useMemo, useRef, useState } from 'react';

import { t } from '../../i18n';
import { followChat } from '../../services/chatChanges';
import { useNetworkStore } from '../../store/networkStore';
import { showToast } from '../../store/toasts';
import { coalesced } from '../../utils/coalesced';
import { readSafetyCheck, type SafetyCheck } from './safetyCheck';

/** Undefined until it is read, null when there is no such phone any more. */
export function useSafetyCheck(deviceId: string) {
  const [check, setCheck] = useState<SafetyCheck | null>();
  const reload = useMemo(
    () => coalesced(async () => setCheck(await readSafetyCheck(deviceId))),
    [deviceId],
  );
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  const chat = check?.chat;
  useEffect(() => {
    const read = () =>
      void reload().catch((error: unknown) =>
        console.warn('[security] Could not read the numbers:', error),
      );
    read();
    // It tells when somebody has a new phone or new keys.
    return chat ? followChat(chat, read) : undefined;
  }, [reload, chat, backOnlineAt]);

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
