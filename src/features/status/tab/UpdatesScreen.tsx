import { useCallback, useEffect, useState } from 'react';

import { TabCanopy, TabSheet, useCanopy } from '../../../components/Canopy';
import { CanopyButton } from '../../../components/CanopyButton';
import { Screen } from '../../../components/Screen';
import { useTranslation } from '../../../i18n';
import { StoryComposer } from '../composer/StoryComposer';
import { StatusPrivacySheet } from '../privacy/StatusPrivacySheet';
import { useStatusPrivacyStore } from '../privacy/statusPrivacyStore';
import { FeedList } from './FeedList';
import { StatusComposer } from './StatusComposer';
import { useNewStatus } from './useNewStatus';

/** The second tab: what one shares oneself, then what others do. */
export function UpdatesScreen() {
  const { t } = useTranslation();
  const canopy = useCanopy();
  const [isPrivacyOpen, setIsPrivacyOpen] = useState(false);
  const openPrivacy = useCallback(() => setIsPrivacyOpen(true), []);
  const { openAddStatus, composer, story } = useNewStatus(openPrivacy);
  useEffect(() => void useStatusPrivacyStore.getState().load(), []);
  return (
    <Screen topInset={!canopy}>
      <TabCanopy
        title={t('updates', 'title')}
        right={
          <CanopyButton
            icon="lock-closed-outline"
            label={t('updatesTab', 'statusPrivacy')}
            onPress={openPrivacy}
          />
        }
      />
      <TabSheet>
        <FeedList onAdd={openAddStatus} onPrivacy={openPrivacy} />
      </TabSheet>
      <StatusComposer {...composer} />
      <StoryComposer {...story} />
      {/* Last: it opens over a composer that needs an answer from it. */}
      <StatusPrivacySheet
        visible={isPrivacyOpen}
        onClose={() => setIsPrivacyOpen(false)}
      />
    </Screen>
  );
}
