import { useCallback, useEffect, useState } from 'react';

import { seeMissedCalls } from '../../calls/missedCalls';
import { useScreenVisible } from '../../components/useScreenVisible';
import {
  type ListedCall,
  getCallHistory,
  getMissedCalls,
} from '../../database/dao/callHistoryDao';
import { onCallsChanged } from '../../services/callChanges';
import { onPeopleChanged } from '../../services/peopleChanges';
import { reuseItems } from '../../utils/reuse';

export type CallFilter = 'all' | 'missed' | 'voice' | 'video';

const NONE: ListedCall[] = [];
const idOf = ({ id }: ListedCall) => id;

/** The calls that the phone remembers. While they are looked at, none counts as new. */
export function useCalls(filter: CallFilter) {
  const [newest, setNewest] = useState(NONE);
  const [missed, setMissed] = useState(NONE);
  const [isLoading, setIsLoading] = useState(true);

  const reload = useCallback(async () => {
    try {
      const [all, untaken] = await Promise.all([
        getCallHistory(),
        getMissedCalls(),
      ]);
      setNewest((known) => reuseItems(known, all, idOf));
      setMissed((known) => reuseItems(known, untaken, idOf));
    } catch (error) {
      console.warn('[Calls] Local load failed:', error);
    }
    setIsLoading(false);
  }, []);

  useEffect(() => {
    const load = () => void reload();
    load();
    const stops = [onCallsChanged(load), onPeopleChanged(load)];
    return () => stops.forEach((stop) => stop());
  }, [reload]);

  const isVisible = useScreenVisible();
  useEffect(() => (isVisible ? seeMissedCalls() : undefined), [isVisible]);

  return { calls: chosen(filter, newest, missed), isLoading };
}

function chosen(
  filter: CallFilter,
  newest: ListedCall[],
  missed: ListedCall[],
): ListedCall[] {
  if (filter === 'all') return newest;
  if (filter === 'missed') return missed;
  const wanted = filter === 'voice' ? 'audio' : 'video';
  return newest.filter(({ callType }) => callType === wanted);
}
