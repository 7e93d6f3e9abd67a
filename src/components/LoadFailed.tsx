import { useTranslation } from '../i18n';
import { Button } from './Button';
import { StateView } from './StateView';

type Props = { title: string; message?: string; onRetry: () => void };

/** In place of what the server would have said. */
export function LoadFailed({ title, message, onRetry }: Props) {
  const { t } = useTranslation();
  return (
    <StateView
      icon="cloud-offline-outline"
      title={title}
      message={message}
      action={
        <Button size="sm" label={t('common', 'retry')} onPress={onRetry} />
      }
    />
  );
}
