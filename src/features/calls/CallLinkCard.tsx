import { useState } from 'react';

import { Card } from '../../components/Card';
import { NavigationRow } from '../../components/NavigationRow';
import { useTranslation } from '../../i18n';
import { haptics } from '../../platform/haptics';
import { openNewCallLinkRoom } from './rooms/openRoom';

/** Opens a call that others join by its link. */
export function CallLinkCard() {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  function create() {
    if (isBusy) return;
    setIsBusy(true);
    haptics.impact('light');
    void openNewCallLinkRoom().finally(() => setIsBusy(false));
  }
  return (
    <Card>
      <NavigationRow
        testID="create-call-link"
        icon="link"
        label={t('calls', 'createCallLink')}
        hint={t('calls', 'createCallLinkHint')}
        description={t('calls', 'callLinkBlurb')}
        isBusy={isBusy}
        onPress={create}
      />
    </Card>
  );
}
