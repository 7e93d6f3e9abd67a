import { useEffect, useState } from 'react';

import { callDevice } from '../../../platform/callDevice';

/** Whether the system has shrunk the application to a small window. */
export function useSystemPip(): boolean {
  const [isInPip, setIsInPip] = useState(() => callDevice.isInPip());
  useEffect(() => {
    const subscription = callDevice.addPipListener(setIsInPip);
    return () => subscription.remove();
  }, []);
  return isInPip;
}
