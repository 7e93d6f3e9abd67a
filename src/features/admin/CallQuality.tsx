import { StyleSheet, View } from 'react-native';

import { SectionHeader } from '../../components/SectionHeader';
import { spacing } from '../../theme/tokens';
import type { CallQualityRecord, CallQualitySummary } from './administration';
import { DashboardCard, Line } from './DashboardCard';
import { NotLoaded, Nothing, StillLoading } from './DashboardList';
import { type Figure, FigureTiles } from './FigureTiles';
import { orDash, readingOf } from './readings';
import type { Loaded } from './useLoaded';

const MOST_CALLS = 25;

export function CallQuality(props: { calls: Loaded<CallQualitySummary> }) {
  const { data, failure, load } = props.calls;
  return (
    <View style={styles.section}>
      <SectionHeader title="CALL QUALITY, LAST 7 DAYS" />
      {failure !== undefined && <NotLoaded what="calls" retry={load} />}
      {failure === undefined && !data && <StillLoading />}
      {failure === undefined && data?.calls === 0 && (
        <Nothing text="No calls measured yet." />
      )}
      {data && data.calls > 0 && (
        <>
          <FigureTiles figures={figuresOf(data)} />
          {data.recent.slice(0, MOST_CALLS).map((call) => (
            <CallRow key={call.id} call={call} />
          ))}
        </>
      )}
    </View>
  );
}

const figuresOf = (summary: CallQualitySummary): Figure[] => [
  { label: 'Calls measured', value: String(summary.calls), icon: 'call' },
  {
    label: `Rating (${summary.ratings} answers)`,
    value: orDash(summary.avgRating, (stars) => `${stars.toFixed(1)} ★`),
    icon: 'star',
  },
  {
    label: 'Calls with trouble',
    value: `${Math.round((summary.poorCalls / summary.calls) * 100)}%`,
    icon: 'warning',
  },
  {
    label: 'Average delay',
    value: orDash(summary.avgRttMs, (delay) => `${Math.round(delay)} ms`),
    icon: 'speedometer',
  },
  {
    label: 'Lost sound',
    value: orDash(summary.avgLossPct, (share) => `${share.toFixed(1)}%`),
    icon: 'volume-mute',
  },
  {
    label: 'Video calls that froze',
    value: String(summary.freezeCalls),
    icon: 'videocam-off',
  },
];

function CallRow({ call }: { call: CallQualityRecord }) {
  const { title, measured, issues, source, hadTrouble } = readingOf(call);
  return (
    <DashboardCard isBad={hadTrouble}>
      <Line tone="strong">{title}</Line>
      <Line tone={hadTrouble ? 'bad' : 'quiet'}>{measured}</Line>
      {issues !== '' && <Line tone="plain">{issues}</Line>}
      <Line>{source}</Line>
    </DashboardCard>
  );
}

const styles = StyleSheet.create({ section: { gap: spacing.md } });
