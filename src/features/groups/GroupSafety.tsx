import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { Card } from '../../components/Card';
import { NavigationRow } from '../../components/NavigationRow';
import { RowText } from '../../components/RowText';
import { RowDivider, RowTile } from '../../components/RowTile';
import { ToggleRow } from '../../components/ToggleRow';
import { SessionKeyService } from '../../crypto/SessionKeyService';
import { t, useTranslation } from '../../i18n';
import { lifetimeLabel } from '../../messages/lifetimes';
import { chatsChanged } from '../../services/chatChanges';
import { showAlert, showFailure } from '../../store/dialogs';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typography } from '../../theme/tokens';
import { chatMenuActions } from '../chat/actions/chatMenuActions';
import { updateGroupModeration } from './groupService';
import { slowModeChoices, slowModeHint } from './slowMode';
import type { GroupInfo } from './useGroupInfo';

/** Whether others can read along, and what admins decide about writing. */
export const GroupSafety = ({ group }: { group: GroupInfo }) => (
  <Card>
    {group.conversation?.encryptionVersion === 0 ? (
      <Plain group={group} />
    ) : (
      <Encrypted group={group} />
    )}
    {group.isAdmin && <Moderation group={group} />}
  </Card>
);

function Encrypted({ group }: { group: GroupInfo }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const key = group.conversation?.currentEpoch;
  return (
    <View style={styles.row}>
      <RowTile icon="lock-closed" color={theme.success} />
      <RowText
        label={t('groupInfo', 'e2ee')}
        labelSize={typography.sizeMd}
        description={
          key === undefined
            ? t('groupInfo', 'e2eeBody')
            : t('groupInfo', 'e2eeBodyKey', { key })
        }
      />
      {group.isAdmin && <RowDivider />}
    </View>
  );
}

function Plain({ group }: { group: GroupInfo }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);

  async function encrypt() {
    setIsBusy(true);
    try {
      await SessionKeyService.activateEncryption(group.id);
      chatsChanged([group.id]);
      showAlert(t('groupInfo', 'success'), t('groupInfo', 'encryptionActive'));
    } catch (error) {
      console.warn('[groups] Encryption not enabled:', error);
      showAlert(
        t('groupInfo', 'error'),
        t('groupInfo', 'couldNotEnableEncryption'),
      );
    } finally {
      setIsBusy(false);
    }
  }

  return (
    <View>
      <View style={styles.row}>
        <RowTile icon="lock-open" color={theme.warning} />
        <RowText
          label={t('groupInfo', 'encryptionInactive')}
          labelSize={typography.sizeMd}
          description={t('groupInfo', 'plaintext')}
        />
      </View>
      {group.membership === 'in' && (
        <Button
          label={t('groupInfo', 'enableE2ee')}
          size="sm"
          isLoading={isBusy}
          onPress={() => void encrypt()}
          style={styles.button}
        />
      )}
      {group.isAdmin && <RowDivider />}
    </View>
  );
}

function Moderation({ group }: { group: GroupInfo }) {
  const { t } = useTranslation();
  const { id, conversation } = group;
  const slowMode = conversation?.slowModeSeconds ?? 0;
  const { chooseLifetime } = chatMenuActions(group, { ...group, peer: null });
  return (
    <>
      <ToggleRow
        testID="group-info-admins-only"
        icon="megaphone-outline"
        label={t('groupInfo', 'adminsOnly')}
        description={t('groupInfo', 'adminsOnlyBody')}
        value={conversation?.adminsOnlySend ?? false}
        onValueChange={(adminsOnlySend) =>
          void moderate(id, { adminsOnlySend }, 'couldNotUpdatePermissions')
        }
        divider
      />
      <NavigationRow
        icon="hourglass-outline"
        label={t('groupInfo', 'slowMode')}
        description={slowModeHint(slowMode)}
        onPress={() => chooseSlowMode(id, slowMode)}
        divider
      />
      <NavigationRow
        icon="timer-outline"
        label={t('chatMenu', 'disappearing')}
        description={lifetimeLabel(conversation?.disappearingSeconds ?? null)}
        onPress={chooseLifetime}
      />
    </>
  );
}

async function moderate(
  groupId: string,
  changes: Parameters<typeof updateGroupModeration>[1],
  failure: 'couldNotUpdatePermissions' | 'couldNotUpdateSlowMode',
): Promise<void> {
  try {
    await updateGroupModeration(groupId, changes);
  } catch (error) {
    showFailure(t('groupInfo', failure), error);
  }
}

const chooseSlowMode = (groupId: string, now: number) =>
  showAlert(t('groupInfo', 'slowMode'), t('groupInfo', 'slowModeBody'), [
    ...slowModeChoices().map(({ seconds, label }) => ({
      text: seconds === now ? `✓ ${label}` : label,
      onPress: () =>
        void moderate(
          groupId,
          { slowModeSeconds: seconds },
          'couldNotUpdateSlowMode',
        ),
    })),
    { text: t('common', 'cancel'), style: 'cancel' },
  ]);

const styles = StyleSheet.create({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
  },
  button: { marginHorizontal: spacing.lg, marginBottom: spacing.lg },
});
