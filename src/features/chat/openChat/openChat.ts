import { useEffect, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { createStore, type StoreApi, useStore } from 'zustand';

import { noteChatStands } from '../../../services/chatOpening';
import { type ChatTopics, createChatTopics } from './chatTopics';
import { createMessageFeed, type MessageFeed } from './messageFeed';
import { rowsBeside } from './rowsToFill';

/** The field that the person writes in, for what offers them words. */
type Field = {
  /** Nothing is written there, nor being recorded. */
  isFree: boolean;
  write: (text: string) => void;
};

/** What all parts of an open chat work on: one object for as long as it is open. */
export type OpenChat = {
  readonly id: string;
  readonly ownUserId: string;
  readonly feed: MessageFeed;
  /** Of a group; elsewhere there are none. */
  readonly topics: ChatTopics;
  readonly field: StoreApi<Field>;
};

/**
 * `focusMessageId`: the message at which the chat opens, instead of its end. `draft`:
 * what waits in the field, which says so itself only once the chat is shown.
 */
export function useOpenChat(
  id: string,
  ownUserId: string,
  focusMessageId: string | undefined,
  draft: string,
): OpenChat {
  const { height } = useWindowDimensions();
  const [chat] = useState(() => {
    const feed = createMessageFeed(
      id,
      focusMessageId
        ? { messageId: focusMessageId, newer: rowsBeside(height) }
        : undefined,
    );
    return {
      id,
      ownUserId,
      feed,
      topics: createChatTopics(id, feed),
      field: createStore<Field>(() => ({
        isFree: draft.trim() === '',
        write: () => {},
      })),
    };
  });
  const isEmpty = useStore(
    chat.feed.store,
    ({ isLoaded, messages }) => isLoaded && messages.length === 0,
  );
  useEffect(() => {
    if (isEmpty) noteChatStands();
  }, [isEmpty]);
  return chat;
}
