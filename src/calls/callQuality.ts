import type { ConnectionQuality } from './callStore';

/** What a phone measured in one moment of a call; null where it can't tell. */
export type QualitySample = {
  grade: ConnectionQuality;
  rttMs: number | null;
  lossPct: number;
  jitterMs: number | null;
  /** Of the picture that comes in. */
  fps: number | null;
  height: number | null;
  /** Since the picture is there. */
  freezes: number | null;
  freezeSeconds: number | null;
  /** Phones that can't reach each other talk through a relay. */
  relayed: boolean | null;
};

export type QualitySummary = {
  avgRttMs: number | null;
  maxRttMs: number | null;
  avgLossPct: number;
  maxLossPct: number;
  jitterMs: number | null;
  poorPct: number;
  reconnects: number;
  videoFreezes: number;
  videoFreezeSeconds: number;
  avgFps: number | null;
  avgHeight: number | null;
  relayed: boolean;
};

export const toOneDecimal = (value: number) => Math.round(value * 10) / 10;

/** The mean and the largest of what was measured, without keeping it. */
export class Mean {
  private sum = 0;
  private count = 0;
  private largest = 0;

  add(value: number | null): void {
    if (value === null) return;
    this.sum += value;
    this.count += 1;
    this.largest = Math.max(this.largest, value);
  }

  /** Null when nothing was measured. */
  of(round: (value: number) => number): number | null {
    return this.count > 0 ? round(this.sum / this.count) : null;
  }

  max(round: (value: number) => number): number | null {
    return this.count > 0 ? round(this.largest) : null;
  }
}

/** How good one call was. */
export class CallQualityTracker {
  private readonly rtt = new Mean();
  private readonly loss = new Mean();
  private readonly jitter = new Mean();
  private readonly poor = new Mean();
  private readonly fps = new Mean();
  private readonly height = new Mean();
  private reconnects = 0;
  private freezes = 0;
  private freezeSeconds = 0;
  private relayed = false;

  add(sample: QualitySample): void {
    this.rtt.add(sample.rttMs);
    this.loss.add(sample.lossPct);
    this.jitter.add(sample.jitterMs);
    this.poor.add(sample.grade === 'poor' ? 100 : 0);
    // Without a picture they are 0.
    this.fps.add(sample.fps || null);
    this.height.add(sample.height || null);
    this.freezes = Math.max(this.freezes, sample.freezes ?? 0);
    this.freezeSeconds = Math.max(
      this.freezeSeconds,
      sample.freezeSeconds ?? 0,
    );
    this.relayed ||= sample.relayed === true;
  }

  noteReconnect(): void {
    this.reconnects += 1;
  }

  /** Null when nothing was measured. */
  summary(): QualitySummary | null {
    const avgLossPct = this.loss.of(toOneDecimal);
    if (avgLossPct === null) return null;
    return {
      avgRttMs: this.rtt.of(Math.round),
      maxRttMs: this.rtt.max(Math.round),
      avgLossPct,
      maxLossPct: this.loss.max(toOneDecimal) ?? 0,
      jitterMs: this.jitter.of(Math.round),
      poorPct: this.poor.of(toOneDecimal) ?? 0,
      reconnects: this.reconnects,
      videoFreezes: this.freezes,
      videoFreezeSeconds: toOneDecimal(this.freezeSeconds),
      avgFps: this.fps.of(toOneDecimal),
      avgHeight: this.height.of(Math.round),
      relayed: this.relayed,
    };
  }
}

const hadTrouble = (summary: QualitySummary): boolean =>
  summary.poorPct >= 20 ||
  summary.reconnects > 0 ||
  summary.videoFreezes >= 3 ||
  summary.avgLossPct >= 5;

const MIN_RATED_CALL_SECONDS = 15;

/** Always after trouble, and after half of the other calls. */
export const shouldAskForRating = (
  summary: QualitySummary,
  seconds: number,
  random = Math.random(),
): boolean =>
  seconds >= MIN_RATED_CALL_SECONDS && (hadTrouble(summary) || random < 0.5);
