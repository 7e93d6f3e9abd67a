import { EmptyTab } from '../../../components/EmptyTab';
import { useTranslation } from '../../../i18n';

export default function UpdatesRoute() {
  const { t } = useTranslation();
  return (
    <EmptyTab
      title={t('tabs', 'updates')}
      icon="aperture-outline"
      empty={t('updates', 'emptyTitle')}
      message={t('updates', 'emptyMessage')}
    />
  );
}
