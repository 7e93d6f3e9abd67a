import { RetryNote } from '../components/RetryNote';
import { Waiting } from '../components/Waiting';
import { useTranslation } from '../i18n';

type Props = { hasFailed: boolean; retry: () => void };

/** In the place of a screen whose program is still on its way. */
export function AwaitedPart({ hasFailed, retry }: Props) {
  const { t } = useTranslation();
  if (!hasFailed) return <Waiting />;
  return <RetryNote text={t('people', 'serverUnreachable')} onRetry={retry} />;
}
