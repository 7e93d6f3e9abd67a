import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback } from 'react';

import { useScreenVisible } from '../../../components/useScreenVisible';
import { setFocusedConversation } from '../../../services/visibleChat';
import type { OpenChat } from '../openChat/openChat';
import type { NameOf } from '../openChat/useChatDetails';
import { useMissingKeys } from './useMissingKeys';
import { useReadMarking } from './useReadMarking';
import { useSayingNews } from './useSayingNews';

type Props = { chat: OpenChat; nameOf: NameOf };

/**
 * What goes on while somebody looks at a chat. It draws nothing, so that nothing
 * is drawn anew when another screen covers the chat.
 */
export function WhileVisible({ chat, nameOf }: Props) {
  const isVisible = useScreenVisible();
  useFocusEffect(useCallback(() => setFocusedConversation(chat.id), [chat.id]));
  useReadMarking(chat, isVisible);
  useMissingKeys(chat, isVisible);
  useSayingNews(chat, nameOf, isVisible);
  return null;
}
