import type { Phase } from './watchMachine';

/** What the video service's frame calls its states. */
const PHASES: Record<number, Phase> = {
  [-1]: 'ready',
  0: 'ended',
  1: 'playing',
  2: 'paused',
  3: 'buffering',
  5: 'ready',
};

const CALL_EVERY_MS = 500;

type Post = (message: string) => void;
type Info = {
  playerState?: unknown;
  currentTime?: unknown;
  playbackRate?: unknown;
};

function readMessage(message: string): { event?: unknown; info?: unknown } {
  try {
    return (JSON.parse(message) as object | null) ?? {};
  } catch {
    return {};
  }
}

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;

/** Steers a video in the service's own frame by the messages that it understands. */
export class FramePlayer {
  private phase: Phase = 'loading';
  private position = 0;
  private calls: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly post: Post,
    private readonly report: (phase: Phase, position: number) => void,
  ) {
    // It says nothing until it was called, and may not listen yet.
    const call = () => this.say({ event: 'listening' });
    call();
    this.calls = setInterval(call, CALL_EVERY_MS);
  }

  hear(message: string): void {
    const { event, info } = readMessage(message);
    if (typeof event !== 'string') return;
    if (this.calls !== undefined) {
      this.close();
      this.command('addEventListener', 'onStateChange');
    }
    if (event === 'onStateChange') this.take({ playerState: info });
    else if (typeof info === 'object' && info !== null) this.take(info);
  }

  private take({ playerState, currentTime, playbackRate }: Info): void {
    const phase = PHASES[Number(playerState ?? NaN)];
    if (phase) this.phase = phase;
    if (isTime(currentTime)) this.position = currentTime;
    if (phase || isTime(currentTime)) this.report(this.phase, this.position);
    // Nobody stays in step at a speed of their own.
    if (isTime(playbackRate) && playbackRate !== 1)
      this.command('setPlaybackRate', 1);
  }

  play(): void {
    this.command('playVideo');
  }

  pause(): void {
    this.command('pauseVideo');
  }

  seek(position: number): void {
    this.command('seekTo', position, true);
  }

  private command(func: string, ...args: unknown[]): void {
    this.say({ event: 'command', func, args });
  }

  private say(message: object): void {
    this.post(JSON.stringify({ ...message, id: 1, channel: 'widget' }));
  }

  close(): void {
    clearInterval(this.calls);
    this.calls = undefined;
  }
}
