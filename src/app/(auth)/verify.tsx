import { Redirect, useLocalSearchParams } from 'expo-router';

import { VerifyScreen } from '../../features/auth/VerifyScreen';

export default function VerifyRoute() {
  const { phone } = useLocalSearchParams<{ phone?: string }>();
  return phone ? <VerifyScreen phone={phone} /> : <Redirect href="/login" />;
}
