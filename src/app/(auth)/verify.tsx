import { Redirect, useLocalSearchParams } from 'expo-router';

import { VerifyScreen } from '../../features/auth/VerifyScreen';

export default function VerifyRoute() {
  const { phone, mode } = useLocalSearchParams<{
    phone?: string;
    mode?: string;
  }>();
  if (!phone) return <Redirect href="/login" />;
  return (
    <VerifyScreen phone={phone} purpose={mode === 'link' ? 'link' : 'signin'} />
  );
}
