import type { ReactNode } from 'react';

import { useAuthStore } from '../services/authStore';
import { useStartupStore } from './startupStore';

/** Its screens read the account's data, so they wait until it is theirs. */
export function SignedInArea({ children }: { children: ReactNode }) {
  const userId = useAuthStore((state) => state.session?.user.id);
  const preparedFor = useStartupStore((state) => state.preparedFor);
  return userId !== undefined && preparedFor === userId ? children : null;
}
