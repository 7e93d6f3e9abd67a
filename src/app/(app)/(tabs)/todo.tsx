import { EmptyTab } from '../../../components/EmptyTab';
import { useTranslation } from '../../../i18n';

export default function TodoRoute() {
  const { t } = useTranslation();
  return (
    <EmptyTab
      title={t('todo', 'title')}
      icon="checkbox-outline"
      empty={t('todo', 'empty')}
    />
  );
}
