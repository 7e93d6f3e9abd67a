import { useRouter } from 'expo-router';

/** Home when there is no way back: a page opened by its address has none. */
export function useGoBack(): () => void {
  const router = useRouter();
  return () => (router.canGoBack() ? router.back() : router.replace('/'));
}
