import { MessageCryptoService } from '../crypto/MessageCryptoService';
import { readMessages } from '../database/dao/messagesDao';
import { t } from '../i18n';
import { supabase } from '../services/supabase';

type EditRow = {
  previous_content: string | null;
  previous_ciphertext: string | null;
  previous_key_epoch: number | null;
  replaced_at: string;
};
export type EarlierVersion = { content: string; replacedAt: string };

type Edited = {
  senderId: string;
  clientMessageId: string;
  encryptionVersion: number;
};

/** To what the versions were sealed: the message, wherever it still is. */
async function findEdited(messageId: string): Promise<Edited> {
  const [local] = await readMessages([messageId], '');
  if (local) return local;
  const { data } = await supabase
    .from('messages')
    .select('sender_id, client_message_id, encryption_version')
    .eq('id', messageId)
    .maybeSingle();
  return {
    senderId: data?.sender_id ?? '',
    clientMessageId: data?.client_message_id ?? '',
    encryptionVersion: data?.encryption_version ?? 0,
  };
}

/** What an edited message said before, the first version first. */
export async function getEditHistory(
  conversationId: string,
  messageId: string,
): Promise<EarlierVersion[]> {
  const { data, error } = await supabase
    .from('message_edits')
    .select(
      'previous_content, previous_ciphertext, previous_key_epoch, replaced_at',
    )
    .eq('message_id', messageId)
    .order('replaced_at')
    .returns<EditRow[]>();
  if (error) throw new Error(t('sheets', 'historyFailed'), { cause: error });

  const message = await findEdited(messageId);
  async function textOf(row: EditRow): Promise<string> {
    // The server can't say what a sealed message said before.
    if (message.encryptionVersion === 0) return row.previous_content ?? '';
    if (!row.previous_ciphertext) return '';
    return MessageCryptoService.decrypt(
      conversationId,
      row.previous_key_epoch ?? 0,
      row.previous_ciphertext,
      message,
    );
  }
  return Promise.all(
    data.map(async (row) => ({
      content: await textOf(row).catch(() => t('sheets', 'versionLocked')),
      replacedAt: row.replaced_at,
    })),
  );
}
