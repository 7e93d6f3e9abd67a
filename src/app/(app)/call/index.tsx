import { Redirect, useLocalSearchParams } from 'expo-router';

/** Links that once placed a call lead to the person. */
export default function OldCallLinkRoute() {
  const { with: username = '' } = useLocalSearchParams<{ with?: string }>();
  return (
    <Redirect href={{ pathname: '/add-contact', params: { u: username } }} />
  );
}
