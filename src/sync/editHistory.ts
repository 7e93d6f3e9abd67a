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

type Binding = { senderId: string; clientMessageId: string };

/** To what the versions were sealed: the message, wherever it still is. */
async function bindingOf(messageId: string): Promise<Binding> {
  const [local] = await readMessages([messageId], '');
  if (local) return local;
  const { data } = await supabase
    .from('messages')
    .select('sender_id, client_message_id')
    .eq('id', messageId)
    .maybeSingle();
  return {
    senderId: data?.sender_id ?? '',
    clientMessageId: data?.client_message_id ?? '',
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

  let binding: Promise<Binding> | undefined;
  async function textOf(row: EditRow): Promise<string> {
    if (row.previous_content || !row.previous_ciphertext)
      return row.previous_content ?? '';
    binding ??= bindingOf(messageId);
    return MessageCryptoService.decrypt(
      conversationId,
      row.previous_key_epoch ?? 0,
      row.previous_ciphertext,
      await binding,
    );
  }
  return Promise.all(
    data.map(async (row) => ({
      content: await textOf(row).catch(() => t('sheets', 'versionLocked')),
      replacedAt: row.replaced_at,
    })),
  );
}
