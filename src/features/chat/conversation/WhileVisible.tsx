import { useScreenVisible } from '../../../components/useScreenVisible';
import type { OpenChat } from './openChat';
import { useMissingKeys } from './useMissingKeys';
import { useReadMarking } from './useReadMarking';

/**
 * What goes on while somebody looks at a chat. It draws nothing, so that nothing
 * is drawn anew when another screen covers the chat.
 */
export function WhileVisible({ chat }: { chat: OpenChat }) {
  const isVisible = useScreenVisible();
  useReadMarking(chat, isVisible);
  useMissingKeys(chat, isVisible);
  return null;
}
