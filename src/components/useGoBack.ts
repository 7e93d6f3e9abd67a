import { type Href, useNavigation, useRouter } from 'expo-router';

/** A page opened by its address has no way back: it leads to `home` instead. */
export function useGoBack(home: Href = '/chats'): () => void {
  const router = useRouter();
  const navigation = useNavigation();
  return () => {
    if (!navigation.isFocused()) {
      // What has opened over it meanwhile, such as a call, stays.
      const target = navigation.getState()?.key;
      navigation.dispatch({ type: 'POP', payload: { count: 1 }, target });
    } else if (router.canGoBack()) router.back();
    else router.replace(home);
  };
}
