import { type RefObject, useRef, useState } from 'react';
import type { TextInput } from 'react-native';

import { bringKeyboard } from '../../components/bringKeyboard';
import { t } from '../../i18n';
import { setPendingAccountAction } from '../../services/accountSlots';
import { restartApp } from '../../services/restartApp';
import { signedInUserId } from '../../services/signedInUser';
import { askFirst, showAlert, showFailure } from '../../store/dialogs';
import { isCompleteRecoveryCode, SHORTEST_PASSPHRASE } from './backupService';
import { restoreBackup } from './restoreBackup';
import type { Restore } from './RestoreWindow';
import { type ListedBackup, needsCode } from './useBackupState';

/** Leads to the field that is still to be filled in. */
const askForSecret = (
  kind: 'Passphrase' | 'RecoveryCode',
  field: RefObject<TextInput | null>,
) =>
  showAlert(t('backup', `enter${kind}`), t('backup', `enter${kind}Body`), [
    { text: t('chat', 'ok'), onPress: () => bringKeyboard(field) },
  ]);

/** From the tap on an earlier backup to the restart. */
export function useRestore() {
  const [restore, setRestore] = useState<Restore | null>(null);
  const [passphrase, setPassphrase] = useState('');
  const [code, setCode] = useState('');
  const passphraseField = useRef<TextInput>(null);
  const codeField = useRef<TextInput>(null);

  async function run(backup: ListedBackup, secret: string | null) {
    const { size } = backup;
    setRestore({ stage: 'downloading', size });
    try {
      await restoreBackup(backup, secret, (stage) =>
        setRestore({ stage, size }),
      );
    } catch (error) {
      console.warn('[Backup] Could not restore:', error);
      setRestore(null);
      showFailure(t('backup', 'restoreFailed'), error);
      return;
    }
    setPendingAccountAction({
      type: 'chats_restored',
      userId: signedInUserId(),
    });
    await restartApp();
  }

  function begin(backup: ListedBackup): void {
    const takesPassphrase = backup.kind === 'passphrase';
    if (takesPassphrase && passphrase.length < SHORTEST_PASSPHRASE)
      return askForSecret('Passphrase', passphraseField);
    if (needsCode(backup) && !isCompleteRecoveryCode(code))
      return askForSecret('RecoveryCode', codeField);
    const secret = takesPassphrase
      ? passphrase
      : needsCode(backup)
        ? code
        : null;
    askFirst({
      title: t('backup', 'restoreTitle'),
      body: t('backup', 'restoreBody'),
      yes: t('backup', 'restore'),
      onYes: () => void run(backup, secret),
    });
  }

  return {
    restore,
    begin,
    passphrase: {
      typed: passphrase,
      onTyped: setPassphrase,
      field: passphraseField,
    },
    code: { code, onCode: setCode, codeField },
  };
}
