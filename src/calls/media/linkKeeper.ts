import { appState } from '../../platform/appState';
import { useCallStore } from '../callStore';

/** Many a lost link comes back by itself. */
const PATIENCE_MS = 2_000;
const BETWEEN_RESTARTS_MS = 3_000;
const REPEAT_MS = 8_000;
const DROP_MS = 30_000;

type Settings = {
  /** As the connection sees it now. */
  state: () => RTCPeerConnectionState | undefined;
  /** The caller makes the new offer; the other phone asks for it. */
  restart: () => void;
  onLost: () => void;
  onDropped: () => void;
};

/** Looks after a link that was lost, until it is back or there is no hope. */
export class LinkKeeper {
  private hasBegun = false;
  private hasConnected = false;
  private restartedAt = -Infinity;
  private next: ReturnType<typeof setTimeout> | undefined;
  private drop: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly settings: Settings) {}

  /** The call is answered. */
  begin(): void {
    this.hasBegun = true;
    if (this.isDown()) this.lost({ forGood: false });
  }

  connected(): void {
    this.hasConnected = true;
    this.stop();
    if (useCallStore.getState().isReconnecting)
      useCallStore.getState().patch({ isReconnecting: false, error: null });
  }

  /** `forGood`: it won't come back without a new offer. */
  lost({ forGood }: { forGood: boolean }): void {
    if (!this.hasBegun) return;
    // Before that, whoever waits for the call to connect sets the limit.
    if (this.hasConnected && !this.drop) {
      useCallStore.getState().patch({ isReconnecting: true });
      this.drop = setTimeout(this.settings.onDropped, DROP_MS);
      this.settings.onLost();
    }
    const mayWait = !forGood && appState.current() === 'active';
    this.lookAfter(mayWait ? PATIENCE_MS : 0);
  }

  /** Something has changed that may help. */
  look(): void {
    if (this.hasBegun && this.isDown()) this.tryAgain();
  }

  /** The other phone can't make the new offer, and asks for it. */
  restartAsked(): void {
    if (this.hasBegun) this.tryAgain();
  }

  stop(): void {
    clearTimeout(this.next);
    clearTimeout(this.drop);
    this.drop = undefined;
  }

  private isDown(): boolean {
    const state = this.settings.state();
    if (state === 'disconnected' || state === 'failed') return true;
    // It looks for another way, perhaps in vain.
    return this.drop !== undefined && state !== 'connected';
  }

  private lookAfter(ms: number): void {
    clearTimeout(this.next);
    this.next = setTimeout(() => this.look(), ms);
  }

  private tryAgain(): void {
    const since = performance.now() - this.restartedAt;
    if (since < BETWEEN_RESTARTS_MS) {
      this.lookAfter(BETWEEN_RESTARTS_MS - since);
      return;
    }
    this.restartedAt = performance.now();
    this.settings.restart();
    this.lookAfter(REPEAT_MS);
  }
}
