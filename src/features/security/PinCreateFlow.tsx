import { type ReactNode, useState } from 'react';

import { useTranslation } from '../../i18n';
import { setAppLockPin } from '../../services/pinStore';
import { PinPad } from './PinPad';

type Props = {
  title?: string;
  subtitle?: string;
  footer?: ReactNode;
  /** The new PIN is kept by then. */
  onDone: () => Promise<void> | void;
};

/** Asks for a new PIN, twice. */
export function PinCreateFlow({ title, subtitle, footer, onDone }: Props) {
  const { t } = useTranslation();
  const [first, setFirst] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [errorKey, setErrorKey] = useState(0);

  function startAgain(reason: string) {
    setFirst(null);
    setError(reason);
    setErrorKey((key) => key + 1);
  }

  async function keep(pin: string) {
    if (pin !== first) return startAgain(t('lock', 'mismatch'));
    try {
      await setAppLockPin(pin);
      await onDone();
    } catch (failure) {
      console.warn('[lock] Could not keep the PIN:', failure);
      startAgain(t('common', 'error'));
    }
  }

  return first === null ? (
    <PinPad
      title={title ?? t('lock', 'createTitle')}
      subtitle={subtitle ?? t('lock', 'createSubtitle')}
      error={error}
      errorKey={errorKey}
      footer={footer}
      onComplete={(pin) => {
        setFirst(pin);
        setError(null);
      }}
    />
  ) : (
    <PinPad
      title={t('lock', 'againTitle')}
      subtitle={t('lock', 'againSubtitle')}
      error={null}
      errorKey={errorKey}
      footer={footer}
      onComplete={keep}
    />
  );
}
