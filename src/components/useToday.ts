import { useEffect, useState } from 'react';

import { appState } from '../platform/appState';

const LOOK_EVERY_MS = 60_000;
const today = () => new Date().toDateString();

/** Changes with the day, also when the phone has slept over midnight. */
export function useToday(): string {
  const [day, setDay] = useState(today);
  useEffect(() => {
    const look = () => setDay(today());
    const timer = setInterval(look, LOOK_EVERY_MS);
    const stop = appState.onChange(look);
    return () => {
      clearInterval(timer);
      stop();
    };
  }, []);
  return day;
}
