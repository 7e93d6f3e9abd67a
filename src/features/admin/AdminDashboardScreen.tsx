import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { Button } from '../../components/Button';
import { LeftToRight } from '../../components/LeftToRight';
import { LongPage } from '../../components/LongPage';
import { Screen } from '../../components/Screen';
import { StateView } from '../../components/StateView';
import { usePullToRefresh } from '../../components/usePullToRefresh';
import { Waiting } from '../../components/Waiting';
import { ServerError } from '../../services/serverAnswer';
import { layout, spacing } from '../../theme/tokens';
import { reasonOf } from '../../utils/reasonOf';
import type { AdminStats } from '../verification/identityVerification';
import { CallQuality } from './CallQuality';
import { DashboardList } from './DashboardList';
import { ErrorCard } from './ErrorCard';
import { type Figure, FigureTiles } from './FigureTiles';
import { IdentityRequest } from './IdentityRequest';
import { ReportCard } from './ReportCard';
import { SignupChart } from './SignupChart';
import { useDashboard } from './useDashboard';

/** For whoever runs this deployment. In English in every language. */
export function AdminDashboardScreen() {
  const dashboard = useDashboard();
  const { data: stats, failure } = dashboard.stats;
  return (
    <Screen>
      <LeftToRight style={styles.page}>
        {stats ? (
          <Dashboard {...dashboard} stats={stats} />
        ) : failure === undefined ? (
          <Waiting />
        ) : (
          <Closed failure={failure} retry={dashboard.reload} />
        )}
      </LeftToRight>
    </Screen>
  );
}

type ClosedProps = { failure: unknown; retry: () => Promise<unknown> };

function Closed({ failure, retry }: ClosedProps) {
  const isRefused = failure instanceof ServerError && failure.refused;
  return (
    <StateView
      icon={isRefused ? 'lock-closed' : 'cloud-offline-outline'}
      title={reasonOf(failure, 'The dashboard could not be loaded.')}
      action={
        !isRefused && (
          <Button size="sm" label="Try again" onPress={() => void retry()} />
        )
      }
    />
  );
}

type Props = Omit<ReturnType<typeof useDashboard>, 'stats'> & {
  stats: AdminStats;
};

function Dashboard(props: Props) {
  const { stats, requests, reports, errors, calls, reload, close } = props;
  const { refreshControl } = usePullToRefresh(reload);
  const [openError, setOpenError] = useState<string>();
  return (
    <LongPage
      refreshControl={refreshControl}
      contentContainerStyle={styles.content}
    >
      <FigureTiles figures={figuresOf(stats)} />
      <SignupChart days={stats.signups_by_day} />
      <DashboardList
        title="IDENTITY REQUESTS"
        what="identity requests"
        empty="No requests waiting."
        list={requests}
        draw={(request) => (
          <IdentityRequest
            request={request}
            onDecided={(isAccepted) => {
              close([request.id]);
              if (isAccepted) props.countVerified();
            }}
          />
        )}
      />
      <DashboardList
        title="REPORTS"
        what="reports"
        empty="No reports waiting."
        list={reports}
        draw={(report) => (
          <ReportCard
            report={report}
            onClosed={() => close([report.id])}
            onBanned={(userId) =>
              close(
                (reports.data ?? [])
                  .filter(({ targetUserId }) => targetUserId === userId)
                  .map(({ id }) => id),
              )
            }
          />
        )}
      />
      <CallQuality calls={calls} />
      <DashboardList
        title="APP CRASHES"
        what="crashes"
        empty="No crashes reported."
        list={errors}
        draw={(error) => (
          <ErrorCard
            error={error}
            isOpen={error.id === openError}
            onPress={() =>
              setOpenError(error.id === openError ? undefined : error.id)
            }
          />
        )}
      />
    </LongPage>
  );
}

const formatCount = (count: number) => count.toLocaleString('en');

const figuresOf = (stats: AdminStats): Figure[] => [
  { label: 'Customers', value: formatCount(stats.users_total), icon: 'people' },
  {
    label: 'New today',
    value: formatCount(stats.users_today),
    icon: 'person-add',
  },
  {
    label: 'New this week',
    value: formatCount(stats.users_week),
    icon: 'trending-up',
  },
  {
    label: 'New this month',
    value: formatCount(stats.users_month),
    icon: 'calendar',
  },
  {
    label: 'Active today',
    value: formatCount(stats.active_today),
    icon: 'pulse',
  },
  {
    label: 'Active this week',
    value: formatCount(stats.active_week),
    icon: 'bar-chart',
  },
  {
    label: 'Verified',
    value: formatCount(stats.verified),
    icon: 'shield-checkmark',
  },
  {
    label: 'Messages today',
    value: formatCount(stats.messages_today),
    icon: 'chatbubbles',
  },
];

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    padding: layout.screenGutter,
    gap: spacing.xl,
  },
});
