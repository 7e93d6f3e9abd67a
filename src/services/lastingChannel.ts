import type {
  RealtimeChannel,
  RealtimeChannelOptions,
} from '@supabase/supabase-js';

import { retryDelay } from '../utils/retryDelay';
import {
  isInRush,
  isRush,
  noteTurnedAway,
  pauseForOthers,
  pauseInRush,
} from './rush';
import { renewSignInNow, supabase } from './supabase';

/** Whoever is sent away sooner than this comes back more slowly each time. */
const SETTLED_MS = 60_000;
/** Older servers never say that events flow. */
const FLOW_WAIT_MS = 2_000;

/**
 * The server says so in words alone. Whatever else fails is tried again, while the
 * client would knock for ever where nobody opens.
 */
export const isRefusal = (error: Error | undefined): boolean =>
  error?.message.startsWith('Unauthorized') ?? false;

type Settings = {
  config: RealtimeChannelOptions['config'];
  /** Says what to hear, before each join. */
  listen: (channel: RealtimeChannel) => void;
  /**
   * For the first time or again. What was said before isn't repeated. With
   * `replication_ready`, once the server passes on what phones and it itself say.
   */
  onJoined?: () => void;
  /** Refused or cut off. It goes on trying until it is left. */
  onLost?: (error?: Error) => void;
  /** Whether it leaves the server to everybody's messages in a rush. */
  letsOthersFirst?: () => boolean;
};

/**
 * After a break of the connection the client joins again by itself. Where the
 * server closes a channel, as when a sign-in has run out, it gives it up for good.
 */
export class LastingChannel {
  private channel: RealtimeChannel | null = null;
  private isLeft = false;
  private closings = 0;
  private joinedAt: number | null = null;
  private nextJoin: ReturnType<typeof setTimeout> | undefined;
  private flow: ReturnType<typeof setTimeout> | undefined;
  /** While it lets others go first, because there are too many. */
  isResting = false;

  constructor(
    private readonly name: string,
    private readonly settings: Settings,
  ) {
    void this.join();
  }

  /** Null unless somebody can hear and be heard in it. */
  get joined(): RealtimeChannel | null {
    return this.channel?.state === 'joined' ? this.channel : null;
  }

  leave(): void {
    this.isLeft = true;
    clearTimeout(this.nextJoin);
    this.drop();
  }

  /** Somebody waits for it: it lets the others go first no longer. */
  hurry(): void {
    if (!this.isResting || this.channel) return;
    this.endRest();
    void this.join();
  }

  /** For one that joined and yet brings nothing. */
  joinAnew(): void {
    this.drop();
    this.joinLater();
  }

  private drop(): void {
    this.endFlowWait();
    const { channel } = this;
    this.channel = null;
    if (channel) void supabase.removeChannel(channel);
  }

  private endFlowWait(): void {
    clearTimeout(this.flow);
    this.flow = undefined;
  }

  private async join(): Promise<void> {
    // Sent away is mostly who had no sign-in any more.
    if (this.closings > 0) await renewSignInNow();
    // A private channel is refused without it, and the client may still be
    // reading it from storage.
    await supabase.realtime.setAuth().catch(() => undefined);
    if (this.isLeft) return;

    const { config, listen, onJoined, onLost, letsOthersFirst } = this.settings;
    const channel = supabase.channel(this.name, { config });
    this.channel = channel;
    const awaitsFlow = config.broadcast?.replication_ready === true;
    const begin = () => {
      this.endFlowWait();
      onJoined?.();
    };
    channel.on('system', {}, ({ extension, status, message }) => {
      if (this.channel !== channel) return;
      if (isRush(message)) {
        this.drop();
        this.rest(pauseInRush(), () => void this.join());
        onLost?.();
      } else if (awaitsFlow && extension === 'system' && this.joined) {
        if (status === 'ok') begin();
        // It wasn't ready in time, and wouldn't say when it is. Later it says so of whom it
        // sends away, and closes the channel.
        else if (this.flow !== undefined) this.joinAnew();
      }
    });
    listen(channel);
    channel.subscribe((status, error) => {
      if (this.channel !== channel) return;
      if (isRush(error?.message)) this.askLater(channel);
      this.endFlowWait();
      if (status === 'SUBSCRIBED') {
        this.joinedAt ??= performance.now();
        if (awaitsFlow) this.flow = setTimeout(begin, FLOW_WAIT_MS);
        else begin();
        return;
      }
      if (status === 'CLOSED') {
        this.channel = null;
        this.joinLater();
      } else if (letsOthersFirst?.() && isInRush()) {
        this.drop();
        this.rest(pauseForOthers(), () => void this.join());
      }
      onLost?.(error);
    });
  }

  /** By itself the client would ask again after a second. */
  private askLater(channel: RealtimeChannel): void {
    noteTurnedAway();
    channel.rejoinTimer.reset();
    this.rest(pauseInRush(), () => {
      // Over a new connection it has asked already.
      if (channel.state !== 'errored' || !supabase.realtime.isConnected())
        return;
      this.drop();
      void this.join();
    });
  }

  private rest(ms: number, goOn: () => void): void {
    this.endRest();
    this.isResting = true;
    this.nextJoin = setTimeout(() => {
      this.isResting = false;
      goOn();
    }, ms);
  }

  private endRest(): void {
    this.isResting = false;
    clearTimeout(this.nextJoin);
  }

  private joinLater(): void {
    const stayed = performance.now() - (this.joinedAt ?? Infinity);
    this.joinedAt = null;
    this.closings = stayed > SETTLED_MS ? 1 : this.closings + 1;
    const wait = retryDelay(this.closings);
    this.endRest();
    this.nextJoin = setTimeout(() => void this.join(), wait);
  }
}
