import { LoadFailed } from '../../components/LoadFailed';
import { useTranslation } from '../../i18n';

/** In place of the people whom a search would have found. */
export function SearchFailed({ retry }: { retry: () => void }) {
  const { t } = useTranslation();
  return (
    <LoadFailed title={t('people', 'serverUnreachable')} onRetry={retry} />
  );
}
