import { createStore } from 'zustand/vanilla';

import {
  type ConversationTopic,
  getConversationTopics,
} from '../../../database/dao/topicsDao';
import { kindOf } from '../../../database/messageKinds';
import type {
  Attachment,
  Message,
  MessageType,
} from '../../../database/records';
import { t } from '../../../i18n';
import { followChat } from '../../../services/chatChanges';
import { onSignOut } from '../../../services/signOutHooks';
import { showToast } from '../../../store/toasts';
import { AT_ONCE, sortOlderTexts } from '../../../sync/topicMessages';
import {
  addConversationTopic,
  messageHasTopic,
  parseTopicTag,
  rememberTopicsFromMessages,
  removeConversationTopic,
  setConversationTopicArchived,
  topicKey,
  withTopicTag,
} from '../../../sync/topics';
import { sameData } from '../../../utils/sameData';
import {
  createMessageFeed,
  type MessageFeed,
  type Outgoing,
} from './messageFeed';

export type ChosenTopic = {
  name: string;
  feed: MessageFeed;
};

type TopicsState = {
  /** The one used last comes first. */
  known: ConversationTopic[];
  /** What is read, and written in; null for the whole chat. */
  chosen: ChosenTopic | null;
};

/** As they were when a chat was left, so that it opens with them. */
const lastKnown = new Map<string, ConversationTopic[]>();
onSignOut(() => lastKnown.clear());

/** The topics of an open group. */
export function createChatTopics(conversationId: string, chat: MessageFeed) {
  const store = createStore<TopicsState>()(() => ({
    known: lastKnown.get(conversationId) ?? [],
    chosen: null,
  }));
  const chosenNow = () => store.getState().chosen;
  const isChosen = (name: string) =>
    topicKey(chosenNow()?.name ?? '') === topicKey(name);
  let leave = () => undefined as void;

  async function reload(): Promise<void> {
    const fresh = await getConversationTopics(conversationId);
    lastKnown.set(conversationId, fresh);
    const shown = store.getState().known.map(({ name }) => name);
    // Nothing moves under a finger: new ones come in front of the others.
    const known = [...fresh].sort(
      (a, b) => shown.indexOf(a.name) - shown.indexOf(b.name),
    );
    if (!sameData(known, store.getState().known)) store.setState({ known });
  }

  function open(name: string): ChosenTopic {
    const key = topicKey(name);
    const { messages, hasNewer, ...shown } = chat.store.getState();
    let isOpen = true;
    const feed = createMessageFeed(conversationId, undefined, {
      key,
      shown: {
        ...shown,
        messages: hasNewer
          ? []
          : messages.filter(
              ({ content, imported }) =>
                !imported && messageHasTopic(content, key),
            ),
      },
      async prepare() {
        let isAll = false;
        for (let seen = 0; !isAll && seen < messages.length; seen += AT_ONCE)
          isAll = (await sortOlderTexts(conversationId)).isLast;
        return !isAll;
      },
      async findOlder() {
        while (isOpen) {
          const { found, isLast } = await sortOlderTexts(conversationId);
          if (found.has(key)) return true;
          if (isLast) return false;
        }
        return false;
      },
    });
    const stop = followChat(conversationId, () => void feed.reload());
    leave = () => {
      isOpen = false;
      stop();
    };
    return { name, feed };
  }

  /** Null for the whole chat. */
  function choose(name: string | null): void {
    leave();
    leave = () => undefined;
    store.setState({ chosen: name === null ? null : open(name) });
  }

  /** What is being sent: in the whole chat, and in the topic where it has one. */
  const outgoing: Outgoing = {
    show(message: Message, file?: Attachment) {
      chat.show(message, file);
      const chosen = chosenNow();
      if (!chosen) return;
      if (messageHasTopic(message.content, chosen.name))
        return chosen.feed.show(message, file);
      // Nobody should look for it in vain.
      choose(null);
      showToast(t('conversation', 'sentOutsideTopic', { topic: chosen.name }));
    },
    kept: chat.kept,
    takeBack(clientMessageId: string) {
      chat.takeBack(clientMessageId);
      chosenNow()?.feed.takeBack(clientMessageId);
    },
  };

  return {
    store,
    choose,
    outgoing,

    /**
     * Learns topics from the messages that are shown, from each once: one that was
     * removed stays away until it is used again.
     */
    follow(): () => void {
      const learnt = new Set<string>();
      async function learn(messages: Message[]): Promise<void> {
        const fresh = messages.filter((message) => {
          const { clientMessageId, content, imported } = message;
          const tag = imported ? null : parseTopicTag(content);
          const lesson = tag && `${clientMessageId} ${tag.topic}`;
          if (!lesson || learnt.has(lesson)) return false;
          learnt.add(lesson);
          return true;
        });
        if (await rememberTopicsFromMessages(conversationId, fresh))
          await reload();
      }
      const report = (error: unknown) =>
        console.warn('[Conversation] Could not read the topics:', error);
      reload()
        .then(() => learn(chat.store.getState().messages))
        .catch(report);
      return chat.store.subscribe(({ messages }, before) => {
        if (messages !== before.messages) learn(messages).catch(report);
      });
    },

    /** What a message says with the chosen topic. */
    tag: (messageType: MessageType, content: string | null) =>
      kindOf(messageType).takesTopic
        ? withTopicTag(chosenNow()?.name, content ?? '') || null
        : content,

    /** Returns its name; null when nothing is left of what was typed. */
    async create(typed: string): Promise<string | null> {
      const name = await addConversationTopic(conversationId, typed);
      if (name === null) return null;
      await reload();
      choose(name);
      return name;
    },

    async archive(name: string, isArchived: boolean): Promise<void> {
      await setConversationTopicArchived(conversationId, name, isArchived);
      if (isArchived && isChosen(name)) choose(null);
      await reload();
    },

    async remove(name: string): Promise<void> {
      await removeConversationTopic(conversationId, name);
      if (isChosen(name)) choose(null);
      await reload();
    },
  };
}

export type ChatTopics = ReturnType<typeof createChatTopics>;
