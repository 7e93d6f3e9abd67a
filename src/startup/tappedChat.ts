import {
  type ConversationParams,
  openConversation,
} from '../features/chat/openConversation';
import { onSignOut } from '../services/signOutHooks';
import { useStartupStore } from './startupStore';

let awaited: ConversationParams | null = null;
onSignOut(() => {
  awaited = null;
});

/** For a tap outside of the application, which may still be starting. */
export function openWhenInside(chat: ConversationParams): void {
  if (useStartupStore.getState().isInside) openConversation(chat);
  else awaited = chat;
}

/** The one that waits for somebody to see it, once. */
export function takeTappedChat(): ConversationParams | null {
  const chat = awaited;
  awaited = null;
  return chat;
}
