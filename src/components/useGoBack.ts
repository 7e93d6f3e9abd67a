import { type Href, useRouter } from 'expo-router';

/** A page opened by its address has no way back: it leads to `home` instead. */
export function useGoBack(home: Href = '/chats'): () => void {
  const router = useRouter();
  return () => (router.canGoBack() ? router.back() : router.replace(home));
}
