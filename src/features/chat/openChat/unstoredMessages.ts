import type { Attachment, Message } from '../../../database/records';
import type { ChatPage } from '../../../sync/chatPage';

/** Shown already, and on its way into the database. */
type Unstored = { message: Message; file?: Attachment; isTakenBack?: true };

const idOf = ({ message }: Unstored) => message.clientMessageId;

/** Takes a while for a long video: its chat may be closed and opened meanwhile. */
const beingKept = new Set<Unstored>();

export const beingKeptIn = (conversationId: string): Unstored[] =>
  [...beingKept]
    .filter(({ message }) => message.conversationId === conversationId)
    .reverse();

/**
 * What an open chat shows before it is stored, the newest first. `outlivesChat`:
 * its files are shown again when the chat is opened anew.
 */
export function createUnstoredMessages(
  known: Unstored[],
  { outlivesChat }: { outlivesChat: boolean },
) {
  let unstored = known;

  return {
    /**
     * A page from the database with what belongs in front of it. What the page
     * has is stored from now on.
     */
    merge(page: ChatPage): ChatPage {
      const isStored = (entry: Unstored) =>
        page.messages.some(
          ({ clientMessageId }) => clientMessageId === idOf(entry),
        );
      unstored = unstored.filter(
        (entry) => !entry.isTakenBack && !isStored(entry),
      );
      const messages = [
        ...unstored.map(({ message }) => message),
        ...page.messages,
      ];
      const attachments = new Map(page.attachments);
      const replyTargets = new Map(page.replyTargets);
      for (const { message, file } of unstored) {
        if (file) attachments.set(message.clientMessageId, file);
        const answered = messages.find(
          ({ id }) => id === message.replyToMessageId,
        );
        if (answered) replyTargets.set(answered.id, answered);
      }
      const { reactions, tasks } = page;
      return { messages, reactions, attachments, replyTargets, tasks };
    },

    add(message: Message, file?: Attachment): void {
      const entry = { message, file };
      unstored = [entry, ...unstored];
      if (file && outlivesChat) beingKept.add(entry);
    },

    /** The database has the message and its file. */
    kept(clientMessageId: string): void {
      for (const entry of beingKept)
        if (idOf(entry) === clientMessageId) beingKept.delete(entry);
    },

    /** It couldn't be stored. */
    takeBack(clientMessageId: string): void {
      const entry = unstored.find((each) => idOf(each) === clientMessageId);
      if (!entry) return;
      // Its chat may have been opened anew since.
      entry.isTakenBack = true;
      beingKept.delete(entry);
    },
  };
}
