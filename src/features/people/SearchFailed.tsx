import { Button } from '../../components/Button';
import { StateView } from '../../components/StateView';
import { useTranslation } from '../../i18n';

/** In place of the people whom a search would have found. */
export function SearchFailed({ retry }: { retry: () => void }) {
  const { t } = useTranslation();
  return (
    <StateView
      icon="cloud-offline-outline"
      title={t('people', 'serverUnreachable')}
      action={<Button label={t('common', 'retry')} onPress={retry} />}
    />
  );
}
