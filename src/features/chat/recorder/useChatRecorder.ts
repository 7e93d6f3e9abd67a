import { useEffect, useLayoutEffect, useState } from 'react';

import { useScreenVisible } from '../../../components/useScreenVisible';
import type { TypingState } from '../../../services/ownTyping';
import type { PickedItem } from '../sending/sendFiles';
import { type ChatRecorder, createChatRecorder } from './chatRecorder';

/** The others stop believing it after six seconds. */
const SIGNAL_EVERY_MS = 3_000;

export function useChatRecorder(
  conversationId: string,
  sendFiles: (items: PickedItem[]) => Promise<PickedItem[]>,
): ChatRecorder {
  const [recorder] = useState(() =>
    createChatRecorder(conversationId, sendFiles),
  );
  useEffect(() => recorder.open(), [recorder]);
  // Before the way to tell the others is closed.
  useLayoutEffect(() => () => recorder.end('wait'), [recorder]);
  return recorder;
}

/** For what is there only while somebody records. */
export function useWhileRecording(
  { end }: ChatRecorder,
  isRecording: boolean,
  sendTyping: (state: TypingState) => void,
): void {
  const isVisible = useScreenVisible();
  useEffect(() => {
    if (!isVisible) end('wait');
  }, [isVisible, end]);
  useEffect(() => {
    if (!isRecording) return;
    const tell = () => sendTyping('recording');
    tell();
    const timer = setInterval(tell, SIGNAL_EVERY_MS);
    return () => {
      clearInterval(timer);
      sendTyping('idle');
    };
  }, [isRecording, sendTyping]);
}
