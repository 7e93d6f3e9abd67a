import { type ReactNode, useState } from 'react';

import { useTranslation } from '../../i18n';
import { PinCreateFlow } from './PinCreateFlow';
import { PinVerifyFlow } from './PinVerifyFlow';

type Props = { footer?: ReactNode; onDone: () => Promise<void> | void };

/** Who knows the PIN may choose another. */
export function PinChangeFlow({ footer, onDone }: Props) {
  const { t } = useTranslation();
  const [isKnown, setKnown] = useState(false);
  return isKnown ? (
    <PinCreateFlow
      title={t('lock', 'newTitle')}
      subtitle={t('lock', 'fourDigits')}
      footer={footer}
      onDone={onDone}
    />
  ) : (
    <PinVerifyFlow
      title={t('lock', 'currentTitle')}
      footer={footer}
      onDone={() => setKnown(true)}
    />
  );
}
