import { useEffect } from 'react';

/** Calls `note` when the system takes the screens down. The application may live on. */
export const useScreensTakenDown = (note: () => void): void =>
  useEffect(() => note, [note]);
