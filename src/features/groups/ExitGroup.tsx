import { router } from 'expo-router';

import { Card } from '../../components/Card';
import { SheetRow } from '../../components/SheetRow';
import { t, useTranslation } from '../../i18n';
import { noteScreen } from '../../services/openConversation';
import { focusedConversation } from '../../services/visibleChat';
import { showAlert, showFailure } from '../../store/dialogs';
import { exitAndDeleteGroup } from '../../sync/deleteConversation';
import { leaveGroup } from './groupService';
import type { GroupInfo } from './useGroupInfo';

/** The way out, with the chat or without it. */
export function ExitGroup({ group }: { group: GroupInfo }) {
  const { t } = useTranslation();
  if (group.ownRole === null && group.membership === 'in') return null;
  return (
    <Card>
      <SheetRow
        testID="group-info-exit"
        destructive
        icon="exit-outline"
        label={t('groupInfo', 'exitGroup')}
        onPress={() => confirmLeave(group)}
      />
    </Card>
  );
}

function confirmLeave({ id, membership }: GroupInfo): void {
  const exit = (text: string, work: () => Promise<unknown>) => ({
    text,
    style: 'destructive' as const,
    onPress: () => void leave(id, work),
  });
  const cancel = { text: t('common', 'cancel'), style: 'cancel' as const };
  const exitAndDelete = exit(t('chatMenu', 'exitAndDelete'), () =>
    exitAndDeleteGroup(id),
  );
  if (membership === 'in')
    showAlert(t('groupInfo', 'exitQuestion'), t('groupInfo', 'exitBody'), [
      cancel,
      exitAndDelete,
      exit(t('groupInfo', 'exitOnly'), () => leaveGroup(id)),
    ]);
  else
    showAlert(t('chat', 'deleteChatQuestion'), undefined, [
      cancel,
      exitAndDelete,
    ]);
}

async function leave(id: string, work: () => Promise<unknown>): Promise<void> {
  const isStillHere = noteScreen();
  try {
    await work();
    if (isStillHere() || focusedConversation() === id)
      router.dismissTo('/chats');
  } catch (error) {
    showFailure(t('groupInfo', 'couldNotLeave'), error);
  }
}
