import { useRef } from 'react';
import { StyleSheet, type View } from 'react-native';

import { LoadFailed } from '../../components/LoadFailed';
import { Screen } from '../../components/Screen';
import { SelectRow } from '../../components/SelectRow';
import { SettingsSection } from '../../components/SettingsSection';
import { StateView } from '../../components/StateView';
import { ToggleRow } from '../../components/ToggleRow';
import { useTranslation } from '../../i18n';
import type { PlainKey } from '../../i18n/types';
import { screenCapture } from '../../platform/screenCapture';
import { useScreenshotStore } from '../../store/screenshotStore';
import { showToast } from '../../store/toasts';
import type { Audience, PrivacySettings } from '../../sync/userSettingsService';
import { spacing } from '../../theme/tokens';
import { PrivacyNotice } from './PrivacyNotice';
import { usePrivacy } from './usePrivacy';

const AUDIENCES: readonly Audience[] = ['everyone', 'contacts', 'nobody'];

type Choice = {
  name: Exclude<keyof PrivacySettings, 'readReceipts'>;
  label: PlainKey<'privacyScreen'>;
};
const VISIBILITY: readonly Choice[] = [
  { name: 'lastSeen', label: 'lastSeen' },
  { name: 'onlineStatus', label: 'online' },
  { name: 'profilePhoto', label: 'profilePhoto' },
  { name: 'bio', label: 'bio' },
];
const INTERACTIONS: readonly Choice[] = [
  { name: 'whoCanCall', label: 'whoCanCall' },
  { name: 'whoCanAddToGroups', label: 'whoCanAdd' },
];

/** What others may see and do, and whether this phone lets itself be copied. */
export function PrivacyScreen() {
  const { t } = useTranslation();
  const { privacy, hasFailed, saving, load, choose } = usePrivacy();
  const notice = useRef<View>(null);

  async function change(choice: Partial<PrivacySettings>): Promise<void> {
    // One choice after the other: whoever is quicker hears why nothing happens.
    if (saving === 'saving') return showToast(t('privacyScreen', 'saving'));
    if (await choose(choice)) return;
    // Whoever has scrolled on doesn't see the notice.
    notice.current?.measureInWindow((_x, y) => {
      if (y < 0) showToast(t('privacyScreen', 'saveFailed'), 'error');
    });
  }

  if (!privacy)
    return (
      <Screen>
        {hasFailed ? (
          <LoadFailed
            title={t('privacyScreen', 'loadFailedTitle')}
            message={t('privacyScreen', 'loadFailed')}
            onRetry={() => void load()}
          />
        ) : (
          <StateView loading title={t('privacyScreen', 'loading')} />
        )}
      </Screen>
    );

  const audienceRow = ({ name, label }: Choice) => (
    <SelectRow
      key={name}
      testID={`privacy-${name}`}
      label={t('privacyScreen', label)}
      value={privacy[name]}
      options={AUDIENCES.map((value) => ({
        value,
        label: t('privacyScreen', value),
      }))}
      onSelect={(value) => void change({ [name]: value })}
    />
  );
  return (
    <Screen scrollable horizontalPadding contentContainerStyle={styles.content}>
      <PrivacyNotice ref={notice} saving={saving} />
      <SettingsSection
        title={t('privacyScreen', 'visibility')}
        hint={t('privacyScreen', 'hidingBothWays')}
      >
        {VISIBILITY.map(audienceRow)}
      </SettingsSection>
      <SettingsSection title={t('privacyScreen', 'interactions')}>
        {INTERACTIONS.map(audienceRow)}
      </SettingsSection>
      <SettingsSection title={t('privacyScreen', 'receipts')}>
        <ToggleRow
          testID="privacy-readReceipts"
          label={t('privacyScreen', 'readReceipts')}
          description={t('privacyScreen', 'readReceiptsHint')}
          value={privacy.readReceipts}
          onValueChange={(readReceipts) => void change({ readReceipts })}
        />
      </SettingsSection>
      {screenCapture.canPrevent && <ScreenSecurity />}
    </Screen>
  );
}

/** A choice of the phone, not of the account. */
function ScreenSecurity() {
  const { t } = useTranslation();
  const { blockAll, setBlockAll } = useScreenshotStore();
  return (
    <SettingsSection title={t('privacyScreen', 'screenSecurity')}>
      <ToggleRow
        testID="privacy-screenshots"
        label={t('privacyScreen', 'blockScreenshots')}
        description={t('privacyScreen', 'blockScreenshotsHint')}
        value={blockAll}
        onValueChange={(value) => {
          setBlockAll(value).catch(() =>
            showToast(t('privacyScreen', 'saveFailed'), 'error'),
          );
        }}
      />
    </SettingsSection>
  );
}

const styles = StyleSheet.create({
  content: { gap: spacing.lg, paddingTop: spacing.lg },
});
