import { useState } from 'react';

/** Runs one job at a time, and tells while it does. */
export function useBusy(): [boolean, (job: () => Promise<void>) => void] {
  const [isBusy, setIsBusy] = useState(false);
  return [
    isBusy,
    (job) => {
      if (isBusy) return;
      setIsBusy(true);
      void job().finally(() => setIsBusy(false));
    },
  ];
}
