import { create } from 'zustand';

import { listPlainChats } from '../database/dao/chatEncryptionDao';
import {
  type EncryptionState,
  raiseEncryptionState,
} from '../database/dao/conversationsDao';
import { getItemAsync, setItemAsync } from '../services/accountSecureStore';
import { signedInUserId } from '../services/signedInUser';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { activateEncryption } from './chatActivation';

const SETTING_ITEM = 'ovu_wendral_encrypt_new_chats';
/** 2026-11-09, UTC: from then on older chats are encrypted, too. */
const CONVERSION_STARTS_MS = 1_794_182_400_000;
/** One member after another, a day apart, so that they don't all do it at once. */
const DAY_MS = 86_400_000;
const CHATS_A_RUN = 12;

type EncryptByDefault = {
  enabled: boolean;
  load: () => Promise<void>;
  setEnabled: (enabled: boolean) => Promise<void>;
};

export const useEncryptByDefaultStore = create<EncryptByDefault>()((set) => ({
  enabled: true,
  async load() {
    const stored = await getItemAsync(SETTING_ITEM).catch(() => null);
    set({ enabled: stored !== 'false' });
  },
  async setEnabled(enabled) {
    set({ enabled });
    await setItemAsync(SETTING_ITEM, String(enabled));
  },
}));

async function isSwitchedOn(): Promise<boolean> {
  await useEncryptByDefaultStore.getState().load();
  return useEncryptByDefaultStore.getState().enabled;
}

async function readServerState(
  conversationId: string,
): Promise<EncryptionState | null> {
  const { data, error } = await supabase
    .from('conversations')
    .select('encryption_version, current_epoch')
    .eq('id', conversationId)
    .maybeSingle();
  if (error) throw new Error(error.message, { cause: error });
  if (!data) return null;
  return {
    version: Number(data.encryption_version ?? 0),
    epoch: Number(data.current_epoch ?? 0),
  };
}

/** True when this phone was the one that switched the chat to encryption. */
async function convert(
  conversationId: string,
  state: EncryptionState | null,
): Promise<boolean> {
  if (!state) return false;
  if (state.version > 0) {
    await raiseEncryptionState(conversationId, state);
    return false;
  }
  await activateEncryption(conversationId);
  return true;
}

/**
 * For a new chat, and for every readable one before something is written in it:
 * only the server says that it was in use. False when it failed, and no text may
 * leave until this has gone well.
 */
export async function maybeEncryptNewConversation(
  conversationId: string,
): Promise<boolean> {
  try {
    if (!(await isSwitchedOn())) return true;
    const state = await readServerState(conversationId);
    if (!state) throw new Error('The server knows no such chat.');
    await convert(conversationId, state);
    return true;
  } catch (error) {
    console.warn('[EncryptByDefault] Could not encrypt a chat:', error);
    return false;
  }
}

/** When a chat is looked at next; those that were tried wait for a new start. */
const notBefore = new Map<string, number>();
onSignOut(() => notBefore.clear());

/** The member whose id comes first may begin, the next one a day later. */
async function dueTime(
  conversationId: string,
  userId: string,
): Promise<number | null> {
  const { data, error } = await supabase
    .from('conversation_members')
    .select('user_id')
    .eq('conversation_id', conversationId);
  if (error) return null;
  const position = data
    .map((row) => row.user_id)
    .sort()
    .indexOf(userId);
  return position < 0 ? null : CONVERSION_STARTS_MS + position * DAY_MS;
}

/** Switches older chats to encryption, some in each run. Returns how many. */
export async function encryptLegacyConversations({
  now = Date.now(),
  batch = CHATS_A_RUN,
}: { now?: number; batch?: number } = {}): Promise<number> {
  const userId = signedInUserId();
  if (!userId || !(await isSwitchedOn())) return 0;
  let converted = 0;
  for (const chat of await listPlainChats()) {
    if (converted >= batch) break;
    const due = notBefore.get(chat) ?? (await dueTime(chat, userId));
    if (due === null) continue;
    notBefore.set(chat, due);
    if (now < due) continue;
    notBefore.set(chat, Infinity);
    try {
      if (await convert(chat, await readServerState(chat))) converted += 1;
    } catch (error) {
      console.warn(
        '[EncryptLegacy] Could not switch an older chat to encryption yet:',
        error,
      );
    }
  }
  return converted;
}
