import { type ReactNode, useEffect, useState } from 'react';

import { useTranslation } from '../../i18n';
import { checkAppLockPin, pinPauseLeft } from '../../services/pinStore';
import { formatWait } from '../../services/signInRules';
import { useCountdown } from '../auth/useCountdown';
import { PinPad } from './PinPad';

type Props = {
  title?: string;
  subtitle?: string;
  footer?: ReactNode;
  onDone: () => Promise<void> | void;
};

/** Asks for the PIN until it is the right one. */
export function PinVerifyFlow({ title, subtitle, footer, onDone }: Props) {
  const { t } = useTranslation();
  const [error, setError] = useState<string | null>(null);
  const [errorKey, setErrorKey] = useState(0);
  const [pause, startPause] = useCountdown();

  // It may have begun before the application was closed.
  useEffect(() => {
    pinPauseLeft().then((left) => startPause(left / 1_000), console.warn);
  }, [startPause]);

  function refuse(reason: string) {
    setError(reason);
    setErrorKey((key) => key + 1);
  }

  async function check(pin: string) {
    try {
      const { ok, pause: begun } = await checkAppLockPin(pin);
      if (!ok) {
        startPause(begun / 1_000);
        return refuse(t('lock', 'wrong'));
      }
      setError(null);
      await onDone();
    } catch (failure) {
      console.warn('[lock] Could not check the PIN:', failure);
      refuse(t('common', 'error'));
    }
  }

  return (
    <PinPad
      title={title ?? t('lock', 'enterTitle')}
      subtitle={subtitle}
      error={
        pause > 0 ? t('lock', 'tooMany', { time: formatWait(pause) }) : error
      }
      errorKey={errorKey}
      disabled={pause > 0}
      footer={footer}
      onComplete={check}
    />
  );
}
