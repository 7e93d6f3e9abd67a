import { EmptyTab } from '../../components/EmptyTab';
import { useTranslation } from '../../i18n';

/** The second tab: what one shares oneself, then what others do. */
export function UpdatesScreen() {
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
