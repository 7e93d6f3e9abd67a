import type { QualitySample } from '../callQuality';
import type { ConnectionQuality } from '../callStore';

/** One of the many things that a connection says of itself. */
export type Report = Record<string, unknown>;

export const numberIn = (
  report: Report | undefined,
  name: string,
): number | null => {
  const value = report?.[name];
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
};

/** What calls need of it. */
export type CallStatistics = {
  /** How the two reach each other, and from which address. */
  pair?: Report;
  ownAddress?: Report;
  heard?: Report;
  seen?: Report;
  shown?: Report;
  /** What the other phone says of the picture that it gets. */
  arrived?: Report;
  /** How the picture is encoded that this phone shows. */
  codec?: Report;
  /** Of their voice, since the beginning. */
  packets: { lost: number; received: number };
};

export function readStatistics(reports: Iterable<Report>): CallStatistics {
  const all = [...reports];
  const byId = new Map(all.map((report) => [report.id, report]));
  const ofType = (type: string, kind: 'audio' | 'video') =>
    all.filter(
      (report) =>
        report.type === type &&
        (report.kind === kind || report.mediaType === kind),
    );
  const heard = ofType('inbound-rtp', 'audio');
  const shown = ofType('outbound-rtp', 'video').at(-1);
  const pair = all
    .filter(({ type }) => type === 'candidate-pair')
    .filter(({ state, nominated }) => state === 'succeeded' && nominated)
    .at(-1);
  const sum = (name: string) =>
    heard.reduce((total, report) => total + (numberIn(report, name) ?? 0), 0);
  return {
    pair,
    ownAddress: byId.get(pair?.localCandidateId),
    heard: heard.at(-1),
    seen: ofType('inbound-rtp', 'video').at(-1),
    shown,
    arrived: ofType('remote-inbound-rtp', 'video').at(-1),
    codec: byId.get(shown?.codecId),
    packets: { lost: sum('packetsLost'), received: sum('packetsReceived') },
  };
}

/** `loss`: the share of their voice that didn't arrive, from 0 to 1. */
function gradeOf(rtt: number | null, loss: number): ConnectionQuality {
  if ((rtt ?? 0) > 0.5 || loss > 0.08) return 'poor';
  return (rtt ?? 0) <= 0.25 && loss <= 0.03 ? 'good' : 'fair';
}

const inMs = (seconds: number | null) => seconds && seconds * 1000;

/** `before`: the packets of the sample before; null for the first one. */
export function sampleOf(
  { pair, ownAddress, heard, seen, packets }: CallStatistics,
  before: CallStatistics['packets'] | null,
): QualitySample {
  const since = (name: keyof typeof packets) =>
    before ? Math.max(0, packets[name] - before[name]) : 0;
  const lost = since('lost');
  const count = lost + since('received');
  const loss = count > 0 ? lost / count : 0;
  // Voices are sent even while nobody speaks. Where nothing comes, nothing counts as lost.
  const isSilent = before !== null && count === 0;
  const rtt = numberIn(pair, 'currentRoundTripTime');
  return {
    grade: isSilent ? 'poor' : gradeOf(rtt, loss),
    rttMs: inMs(rtt),
    lossPct: loss * 100,
    jitterMs: inMs(numberIn(heard, 'jitter')),
    fps: numberIn(seen, 'framesPerSecond'),
    height: numberIn(seen, 'frameHeight'),
    freezes: numberIn(seen, 'freezeCount'),
    freezeSeconds: numberIn(seen, 'totalFreezesDuration'),
    relayed: pair ? ownAddress?.candidateType === 'relay' : null,
  };
}
