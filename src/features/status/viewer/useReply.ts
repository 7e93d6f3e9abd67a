import { useRef, useState } from 'react';

import { t } from '../../../i18n';
import { onSignOut } from '../../../services/signOutHooks';
import { showToast } from '../../../store/toasts';
import type { Status } from '../status';
import { sendStoryReply } from './sendStoryReply';

const SENT_SHOWN_MS = 1_600;

/** By author: a status that ends while somebody writes must not take the words. */
const unsent = new Map<string, string>();
onSignOut(() => unsent.clear());

/** What is being answered to this person. */
export function useReply(authorId: string) {
  const [text, setText] = useState(() => unsent.get(authorId) ?? '');
  const [isSending, setIsSending] = useState(false);
  const [isSent, setIsSent] = useState(false);
  const sentTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  function change(words: string): void {
    setText(words);
    if (words === '') unsent.delete(authorId);
    else unsent.set(authorId, words);
  }

  /**
   * The words of the field, or an emoji that leaves them there. True when it is on
   * its way.
   */
  async function send(status: Status, emoji?: string): Promise<boolean> {
    const reply = emoji ?? text.trim();
    if (reply === '' || isSending) return false;
    setIsSending(true);
    try {
      await sendStoryReply(status, reply);
      // The rest was written in the meantime.
      const written = unsent.get(authorId) ?? '';
      if (emoji === undefined && written === text) change('');
      clearTimeout(sentTimer.current);
      setIsSent(true);
      sentTimer.current = setTimeout(() => setIsSent(false), SENT_SHOWN_MS);
      return true;
    } catch (error) {
      console.warn('[StatusViewer] Could not send the reply:', error);
      showToast(t('statusViewer', 'replyFailed'), 'error');
      return false;
    } finally {
      setIsSending(false);
    }
  }

  return {
    text,
    change,
    /** Right now, also before that is drawn. */
    hasWords: () => (unsent.get(authorId) ?? '').trim() !== '',
    send,
    isSending,
    isSent,
  };
}
