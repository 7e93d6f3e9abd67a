/** Texts that the server sends later, whether or not the phone is on. */
export type ScheduledMessage = {
  id: string;
  conversationId: string;
  /** Null when this phone can't open it. */
  content: string | null;
  sendAt: string;
  state: 'pending' | 'sending' | 'failed';
  failureReason: string | null;
};

const pending = async (..._: unknown[]): Promise<never> => {
  throw new Error('Not there yet.');
};

/** Their errors are to be shown. Returns the id under which it can be changed. */
export const scheduleMessage: (message: {
  conversationId: string;
  content: string;
  sendAt: string;
  replyToMessageId?: string | null;
}) => Promise<string> = pending;
/** Also tries one again that has failed. */
export const updateScheduledMessage: (message: {
  id: string;
  conversationId: string;
  content: string;
  sendAt: string;
}) => Promise<void> = pending;
/** The next first. */
export const listScheduledMessages: () => Promise<ScheduledMessage[]> = pending;
export const cancelScheduledMessage: (id: string) => Promise<void> = pending;
