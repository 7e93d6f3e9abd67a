import { useRouter } from 'expo-router';
import { type ComponentType, useEffect, useState } from 'react';

import { RetryNote } from '../components/RetryNote';
import { Waiting } from '../components/Waiting';
import { AuthScaffold } from '../features/auth/AuthScaffold';
import { useTranslation } from '../i18n';
import { retryPreparation } from './accountLifecycle';
import { signedInScreen } from './signedInScreen';
import { hasSignedInPart, loadSignedInPart } from './signedInPartLoader';

/**
 * For routes that can be open before anybody has signed in: the part that their
 * screen comes with may still be on its way.
 */
export function laterScreen(
  choose: Parameters<typeof signedInScreen<object>>[0],
): ComponentType {
  const Screen = signedInScreen(choose);
  return function LaterScreen() {
    const { t } = useTranslation();
    const router = useRouter();
    const [state, setState] = useState(hasSignedInPart() ? 'there' : 'loading');
    useEffect(() => {
      if (state !== 'loading') return;
      loadSignedInPart().then(
        () => setState('there'),
        () => setState('failed'),
      );
    }, [state]);
    const retry = () => retryPreparation().then(() => setState('loading'));

    if (state === 'there') return <Screen />;
    return (
      <AuthScaffold
        title=""
        onBack={router.canGoBack() ? router.back : undefined}
      >
        {state === 'loading' ? (
          <Waiting />
        ) : (
          <RetryNote
            text={t('people', 'serverUnreachable')}
            onRetry={() => void retry()}
          />
        )}
      </AuthScaffold>
    );
  };
}
