import type { ConversationParams } from '../features/chat/openConversation';
import { onSignOut } from '../services/signOutHooks';

type Open = (chat: ConversationParams) => void;

let open: Open | null = null;
let awaited: ConversationParams | null = null;
onSignOut(() => {
  awaited = null;
});

/** For a tap outside of the application, which may still be starting. */
export function openWhenInside(chat: ConversationParams): void {
  if (open) open(chat);
  else awaited = chat;
}

/** While somebody is there to see chats open; null while nobody is. */
export function setOpener(opener: Open | null): void {
  open = opener;
}

/** The one that waits for them, once. */
export function takeTappedChat(): ConversationParams | null {
  const chat = awaited;
  awaited = null;
  return chat;
}
