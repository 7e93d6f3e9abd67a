import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';

import { useStableCallback } from '../../components/useStableCallback';
import {
  getAdminStats,
  listPendingVerifications,
} from '../verification/identityVerification';
import {
  getCallQuality,
  listOpenReports,
  listRecentErrors,
} from './administration';
import { type Loaded, useLoaded } from './useLoaded';

const askErrors = () => listRecentErrors();
const askCalls = () => getCallQuality();

/** All that the dashboard shows, loaded anew whenever somebody comes to it. */
export function useDashboard() {
  const stats = useLoaded(getAdminStats);
  const requests = useLoaded(listPendingVerifications);
  const reports = useLoaded(listOpenReports);
  const errors = useLoaded(askErrors);
  const calls = useLoaded(askCalls);
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());

  const reload = useStableCallback(() =>
    Promise.all(
      [stats, requests, reports, errors, calls].map(({ load }) => load()),
    ),
  );
  useFocusEffect(
    useCallback(() => {
      void reload();
    }, [reload]),
  );

  /** An answer that was under way may still hold what has been dealt with. */
  const withoutClosed = <Item extends { id: string }>(
    list: Loaded<Item[]>,
  ): Loaded<Item[]> => ({
    ...list,
    data: list.data?.filter(({ id }) => !closed.has(id)),
  });
  const close = (ids: readonly string[]) =>
    setClosed((before) => new Set([...before, ...ids]));

  const countVerified = () =>
    stats.change((before) => ({ ...before, verified: before.verified + 1 }));

  return {
    stats,
    requests: withoutClosed(requests),
    reports: withoutClosed(reports),
    errors,
    calls,
    reload,
    close,
    countVerified,
  };
}
