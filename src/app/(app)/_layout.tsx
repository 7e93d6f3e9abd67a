import { Stack } from 'expo-router';

import { SignedInArea } from '../../startup/SignedInArea';

export default function AppLayout() {
  return (
    <SignedInArea>
      <Stack screenOptions={{ headerShown: false }} />
    </SignedInArea>
  );
}
