import { reuseValue } from '../../../utils/reuse';
import { isAnyCallOn } from '../../../calls/anyCall';
import { useCallStore } from '../../../calls/callStore';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { whileHeard } from '../../../services/soundTurn';
import { isAppInFront, onAppInFront } from '../../../services/visibleChat';
import { FramePlayer } from './framePlayer';
import {
  joinWatch,
  type WatchHandle,
  type WatchReaction,
} from './watchChannel';
import {
  beginWatch,
  type Phase,
  step,
  type Watch,
  type WatchDeed,
  type WatchEvent,
} from './watchMachine';

const TICK_MS = 250;

/** Somebody talks here, or is asked to. */
const isCalled = (): boolean =>
  isAnyCallOn() || useRoomStore.getState().invite !== null;

const startedAt = Date.now() - performance.now();
/**
 * What people watch goes on while this phone sleeps, when `performance.now` may stand
 * still. It alone would count where the clock is set back.
 */
const now = (): number => Math.max(performance.now(), Date.now() - startedAt);

export type Shown = {
  videoId: string | null;
  isPlaying: boolean;
  /** The present video's player answers. */
  isReady: boolean;
  viewers: number;
  /** What somebody else did last. */
  news: { name: string; playing: boolean } | null;
};

type Settings = {
  /** Empty where there is nobody to watch with. */
  conversationId: string;
  userId: string;
  name: string;
  onReaction: (reaction: WatchReaction) => void;
};

/** One phone's part in a video that people watch together. */
export class WatchSession {
  private watch: Watch;
  private shown: Shown;
  private channel: WatchHandle | null = null;
  private player: FramePlayer | null = null;
  private readonly listeners = new Set<() => void>();

  constructor(private readonly settings: Settings) {
    this.watch = beginWatch(settings.userId, now());
    this.shown = {
      videoId: null,
      isPlaying: false,
      isReady: false,
      viewers: 1,
      news: null,
    };
  }

  readonly state = (): Shown => this.shown;

  readonly onChange = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Until the returned function is called. */
  start(): () => void {
    const { conversationId, userId, onReaction } = this.settings;
    if (conversationId !== '' && userId !== '')
      this.channel = joinWatch(conversationId, userId, {
        onReaction,
        onHello: () => this.take({ type: 'hello' }),
        onState: ({ name, ...word }) => {
          const { turn } = this.watch;
          this.take({ type: 'hear', word });
          if (this.watch.turn !== turn)
            this.show({ news: { name, playing: word.playing } });
        },
        onViewers: (count) => {
          this.take({ type: 'viewers', count });
          this.show({ viewers: Math.max(1, count) });
        },
      });
    const timer = setInterval(() => this.take({ type: 'time' }), TICK_MS);
    const ends = [
      () => clearInterval(timer),
      this.giveWay(),
      onAppInFront(this.followFront),
      useCallStore.subscribe(this.followCalls),
      useRoomStore.subscribe(this.followCalls),
    ];
    return () => {
      ends.forEach((end) => end());
      this.player?.close();
      this.player = null;
      this.channel?.leave();
      this.channel = null;
    };
  }

  /** Whatever else is to be heard pauses this phone alone. */
  private giveWay(): () => void {
    return whileHeard({
      onChange: this.onChange,
      state: () => ({
        isPlaying: this.shown.isPlaying,
        position: 0,
        duration: 0,
      }),
      pause: () => this.take({ type: 'hold' }),
    });
  }

  /** What lies in front is the reason for a pause that came with it. */
  private readonly followFront = (): void => {
    if (isAppInFront()) this.goOn();
    else if (this.watch.player.stoppedAt !== null) this.take({ type: 'hold' });
  };

  private wasCalled = isCalled();
  private readonly followCalls = (): void => {
    const wasCalled = this.wasCalled;
    this.wasCalled = isCalled();
    if (wasCalled) this.goOn();
  };

  private goOn(): void {
    if (!isCalled()) this.take({ type: 'release' });
  }

  /** To look at, unless others watch something already. */
  offer(videoId: string): void {
    this.take({ type: 'offer', videoId });
  }

  choose(videoId: string): void {
    this.take({ type: 'choose', videoId });
  }

  react(reaction: WatchReaction): void {
    this.channel?.sendReaction(reaction);
  }

  /** The frame of the present video has loaded. */
  readonly openPlayer = (post: (message: string) => void): void => {
    this.player?.close();
    this.player = new FramePlayer(post, this.look);
    this.look('loading', 0);
  };

  readonly hearPlayer = (message: string): void => this.player?.hear(message);

  private readonly look = (phase: Phase, position: number): void => {
    this.take({ type: 'player', phase, position });
    if (phase === 'paused' && !isAppInFront()) this.followFront();
  };

  private take(event: WatchEvent): void {
    const { turn } = this.watch;
    const { watch, deeds } = step(this.watch, event, now());
    this.watch = watch;
    // The person here knows what they did.
    if (watch.turn !== turn) this.show({ news: null });
    const videoId = watch.showing?.videoId ?? null;
    if (videoId !== this.shown.videoId) {
      this.player?.close();
      this.player = null;
    }
    const { phase } = watch.player;
    const isReady = phase !== 'loading';
    this.show({ videoId, isPlaying: phase === 'playing', isReady });
    deeds.forEach((deed) => this.obey(deed));
  }

  private obey(deed: WatchDeed): void {
    switch (deed.do) {
      case 'play':
        return this.player?.play();
      case 'pause':
        return this.player?.pause();
      case 'seek':
        return this.player?.seek(deed.position);
      case 'send':
        this.channel?.sendState({ ...deed.word, name: this.settings.name });
    }
  }

  private show(changes: Partial<Shown>): void {
    const next = reuseValue(this.shown, { ...this.shown, ...changes });
    if (next === this.shown) return;
    this.shown = next;
    [...this.listeners].forEach((listener) => listener());
  }
}
