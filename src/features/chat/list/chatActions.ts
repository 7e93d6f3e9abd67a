/*
 * Carries out what was chosen for one chat of the list. `handleChatAction` starts a harmless
 * toggle at once but puts a question before leaving or deleting. Either way the action goes
 * through `run`, which turns a throw into a toast and then announces the chat, so that the list
 * reads it again. Pin, archive, mute and unread decide by the preview they are handed, so they
 * flip what the row showed; the lock is looked up when it is needed.
 */
import {
  markConversationRead,
  markConversationUnread,
} from '../../../database/dao/receiptsDao';
import type { ConversationPreview } from '../../../database/records';
import { t } from '../../../i18n';
import { chatsChanged } from '../../../services/chatChanges';
import {
  authenticateForLockedChats,
  canUseChatLock,
  isChatLocked,
  useChatLockStore,
} from '../../../services/chatLock';
import { askFirst } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import {
  setConversationArchived,
  setConversationMuted,
  setConversationPinned,
} from '../../../sync/conversationStore';
import {
  deleteChatLocally,
  exitAndDeleteGroup,
} from '../../../sync/deleteConversation';
import { reasonOf } from '../../../utils/reasonOf';
import { useChatListStore } from './chatListStore';
import { isMuted } from './isMuted';

const MOST_PINNED = 3;

type Action = (chat: ConversationPreview, userId: string) => Promise<void>;

const done = (text: string) => showToast(text, 'success');

const pin: Action = async ({ id, pinnedAt }, userId) => {
  // Counted over the whole store, which holds archived and locked chats too: a pinned one among
  // them takes up a place even where it isn't seen.
  const pinned = useChatListStore
    .getState()
    .chats.filter((chat) => chat.pinnedAt !== null);
  // Only pinning is limited. With three pinned, 3 >= 3 refuses a fourth, while a chat that is
  // already pinned gets past and can be unpinned.
  if (!pinnedAt && pinned.length >= MOST_PINNED) {
    showToast(t('chatList', 'pinLimit', { count: MOST_PINNED }), 'error');
    return;
  }
  await setConversationPinned(id, userId, !pinnedAt);
  done(t('chatList', pinnedAt ? 'unpinned' : 'pinned'));
};

const archive: Action = async ({ id, archivedAt }, userId) => {
  await setConversationArchived(id, userId, !archivedAt);
  done(t('chatList', archivedAt ? 'unarchived' : 'archived'));
};

const mute: Action = async (chat, userId) => {
  // Asked before the write, so that the write and the toast agree. A mute whose time is over
  // counts as none, and the chat is muted anew.
  const wasMuted = isMuted(chat);
  await setConversationMuted(chat.id, userId, !wasMuted);
  done(t('chatList', wasMuted ? 'unmuted' : 'muted'));
};

const unread: Action = async ({ id, unreadCount }, userId) => {
  if (unreadCount > 0) {
    await markConversationRead(id, userId);
    done(t('chatList', 'markedRead'));
  } else if (await markConversationUnread(id, userId))
    done(t('chatList', 'markedUnread'));
  else showToast(t('chatList', 'nothingToMark'));
};

const lock: Action = async ({ id }) => {
  const wasLocked = isChatLocked(id);
  // Only locking needs this check. A locked chat skips it, and goes on to the authentication below
  // like the others.
  if (!wasLocked && !(await canUseChatLock())) {
    showToast(t('chatList', 'needScreenLock'), 'error');
    return;
  }
  const prompt = t('chatList', wasLocked ? 'unlockThis' : 'lockThis');
  // Whoever doesn't authenticate leaves the lock as it was, and no toast follows.
  if (!(await authenticateForLockedChats(prompt))) return;
  await useChatLockStore.getState().setLocked(id, !wasLocked);
  done(t('chats', wasLocked ? 'chatUnlocked' : 'chatLocked'));
};

const remove: Action = async ({ id }) => {
  await deleteChatLocally(id);
  done(t('chatList', 'chatDeleted'));
};

/**
 * From the result of `exitAndDeleteGroup` to the text of the toast. Someone who 'was out' already
 * has left nothing now, so they read only that the chat is gone.
 */
const LEFT = {
  left: 'leftGroup',
  deleted: 'groupDeleted',
  'was out': 'chatDeleted',
} as const;

const exit: Action = async ({ id }) =>
  done(t('chatList', LEFT[await exitAndDeleteGroup(id)]));

/** Says what went wrong, and draws the chat as it is now in any case. */
async function run(
  action: Action,
  chat: ConversationPreview,
  { userId, failure }: { userId: string; failure: string },
): Promise<void> {
  try {
    await action(chat, userId);
  } catch (error) {
    console.warn('[Chats] Action failed:', error);
    showToast(reasonOf(error, failure), 'error');
  }
  chatsChanged([chat.id]);
}

/**
 * Those that start without a question. 'exit' and 'delete' stay out of it, and so have to be named
 * in `ChatAction` by hand.
 */
const ACTIONS = { pin, archive, mute, unread, lock };
export type ChatAction = keyof typeof ACTIONS | 'exit' | 'delete';

/** What was chosen from a chat's sheet. */
export function handleChatAction(
  action: ChatAction,
  chat: ConversationPreview,
  userId: string,
): void {
  const { title, kind, membership } = chat;
  const failure = t('chatList', 'deleteFailed');
  const isOut = membership !== 'in';
  switch (action) {
    case 'exit':
      return askFirst({
        title: t('chatList', isOut ? 'deleteQuestion' : 'exitQuestion', {
          title,
        }),
        body: t('chatList', isOut ? 'deleteLeftBody' : 'exitBody'),
        yes: t('chatMenu', 'exitAndDelete'),
        // The promise can be dropped, since `run` catches what the action throws.
        onYes: () => void run(exit, chat, { userId, failure }),
      });
    case 'delete':
      return askFirst({
        title: t('chatList', 'deleteQuestion', { title }),
        body: isOut
          ? t('chatList', 'deleteLeftBody')
          : t(
              'chatList',
              kind === 'group' ? 'deleteGroupBody' : 'deleteDirectBody',
            ),
        yes: t('chatList', 'delete'),
        onYes: () => void run(remove, chat, { userId, failure }),
      });
    // Here the type is narrowed to the keys of `ACTIONS`, so a new toggle needs an entry there and
    // no case of its own.
    default:
      void run(ACTIONS[action], chat, {
        userId,
        failure: t('common', 'error'),
      });
  }
}
