import { Mean, type QualitySummary, toOneDecimal } from '../callQuality';
import { type CallStatistics, numberIn, type Report } from './callStatistics';

/** One count for another, as `per` says: null where either is missing. */
function ratio(report: Report, count: string, of: string, per: number) {
  const total = numberIn(report, of);
  const value = numberIn(report, count);
  return value === null || !total ? null : (value / total) * per;
}

const known = (value: unknown) => String(value ?? '?');
const inUnit = (value: number | null, unit: 'ms' | '%') =>
  value === null ? '?' : `${value}${unit}`;
const average = (report: Report, count: string, of: string) => {
  const ms = ratio(report, count, of, 1000);
  return inUnit(ms && Math.round(ms), 'ms');
};

/** What held the picture back, in percent of the time. */
function limits({ qualityLimitationDurations }: Report) {
  const durations = (qualityLimitationDurations ?? {}) as Report;
  const total = Object.keys(durations).reduce(
    (sum, reason) => sum + (numberIn(durations, reason) ?? 0),
    0,
  );
  const share = (reason: string) =>
    Math.round(((numberIn(durations, reason) ?? 0) / (total || 1)) * 100);
  return `cpu ${share('cpu')}% bandwidth ${share('bandwidth')}%`;
}

/** Why the pictures of a call were as they were, for the makers. */
export class VideoStatistics {
  private readonly fps = new Mean();
  private readonly height = new Mean();
  private readonly kbps = new Mean();
  private readonly farLoss = new Mean();
  /** The newest of each: they count from the beginning. */
  private shown: Report = {};
  private seen: Report = {};
  private heard: Report = {};
  private codec: unknown;

  add({ pair, shown, seen, heard, arrived, codec }: CallStatistics): void {
    const bitrate = numberIn(pair, 'availableOutgoingBitrate');
    this.kbps.add(bitrate && bitrate / 1000);
    const fps = numberIn(shown, 'framesPerSecond');
    this.fps.add(fps);
    if (fps !== null) this.height.add(numberIn(shown, 'frameHeight') ?? 0);
    const loss = numberIn(arrived, 'fractionLost');
    this.farLoss.add(loss && loss * 100);
    this.shown = { ...this.shown, ...shown };
    this.seen = { ...this.seen, ...seen };
    this.heard = { ...this.heard, ...heard };
    this.codec = codec?.mimeType ?? this.codec;
  }

  describe(
    summary: QualitySummary,
    { direction, seconds }: { direction: string; seconds: number },
  ): string {
    const { shown, seen, heard } = this;
    const concealed = ratio(
      heard,
      'concealedSamples',
      'totalSamplesReceived',
      100,
    );
    const whole = (mean: Mean) => known(mean.of(Math.round));
    const count = (name: string) => numberIn(seen, name) ?? 0;
    const sent = [
      `sent ${whole(this.fps)}fps ${whole(this.height)}p by ${known(shown.encoderImplementation)} ${known(this.codec)} (encode ${average(shown, 'totalEncodeTime', 'framesEncoded')})`,
      `held back ${limits(shown)}`,
      `up ${whole(this.kbps)}kbps`,
      `far loss ${inUnit(this.farLoss.of(toOneDecimal), '%')}`,
    ];
    const got = [
      `got ${known(summary.avgFps)}fps ${known(summary.avgHeight)}p by ${known(seen.decoderImplementation)}`,
      `loss ${summary.avgLossPct}% rtt ${known(summary.avgRttMs)}ms`,
      `delay: video buffer ${average(seen, 'jitterBufferDelay', 'jitterBufferEmittedCount')} decode ${average(seen, 'totalDecodeTime', 'framesDecoded')}`,
      `voice buffer ${average(heard, 'jitterBufferDelay', 'jitterBufferEmittedCount')} concealed ${inUnit(concealed && toOneDecimal(concealed), '%')}`,
      `freezes ${summary.videoFreezes} (${summary.videoFreezeSeconds}s)`,
      `dropped ${count('framesDropped')}`,
      `nack ${count('nackCount')} pli ${count('pliCount')}`,
      ...(summary.relayed ? ['relayed'] : []),
    ];
    return `video stats (${direction}, ${seconds}s): ${sent.join(', ')} | ${got.join(', ')}`;
  }
}
