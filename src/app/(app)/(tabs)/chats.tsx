import { StateView } from '../../../components/StateView';
import { useTranslation } from '../../../i18n';

export default function ChatsRoute() {
  const { t } = useTranslation();
  return <StateView icon="chatbubbles" title={t('chats', 'emptyTitle')} />;
}
