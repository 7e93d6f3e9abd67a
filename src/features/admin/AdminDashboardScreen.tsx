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
import type { IconName } from '../../theme/iconName';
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
    <Screen toTheEdge>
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
            onRefused={() => void requests.load()}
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

type Counted = Exclude<keyof AdminStats, 'signups_by_day'>;
const FIGURES: [label: string, counted: Counted, icon: IconName][] = [
  ['Customers', 'users_total', 'people'],
  ['New today', 'users_today', 'person-add'],
  ['New this week', 'users_week', 'trending-up'],
  ['New this month', 'users_month', 'calendar'],
  ['Active today', 'active_today', 'pulse'],
  ['Active this week', 'active_week', 'bar-chart'],
  ['Verified', 'verified', 'shield-checkmark'],
  ['Messages today', 'messages_today', 'chatbubbles'],
];

const figuresOf = (stats: AdminStats): Figure[] =>
  FIGURES.map(([label, counted, icon]) => ({
    label,
    value: stats[counted].toLocaleString('en'),
    icon,
  }));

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
