import type { RealtimeChannel } from '@supabase/supabase-js';

import { useAuthStore } from '../../services/authStore';
import { sameData } from '../../utils/sameData';
import { LAST_COUNT, type Person } from './roomPeople';
import { useRoomStore } from './roomStore';

/** The service closes the channel of whoever changes their presence more often. */
const PRESENCE_MS = 10_000;

/** What this phone says of itself to the others in a room. */
export class OwnAppearance {
  private count = 0;
  private isOutdated = false;
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly userId: string,
    private readonly key: string,
    private readonly joined: () => RealtimeChannel | null,
    private readonly say: (event: 'person', payload: object) => void,
  ) {}

  /** At once to whoever is there; newcomers and older versions read it soon. */
  tell(): void {
    this.count = Math.min(this.count + 1, LAST_COUNT);
    this.say('person', { ...this.person(), key: this.key });
    this.appearSoon();
  }

  /** Nobody in the channel knows of this phone yet, or any more. */
  appear(): void {
    this.stop();
    this.isOutdated = false;
    this.pause = setTimeout(() => {
      this.pause = undefined;
      if (this.isOutdated) this.appear();
    }, PRESENCE_MS);
    const { profile } = useAuthStore.getState();
    void this.joined()?.track({
      ...this.person(),
      // Older versions show nobody without.
      name: profile?.displayName ?? '',
      avatarUrl: profile?.avatarUrl ?? null,
    });
  }

  /** Anybody can say something in this phone's name. It has the last word. */
  outdo(said: Person): void {
    const { count } = this;
    if ((said.count ?? count) < count || sameData(said, this.person())) return;
    this.count = Math.min((said.count ?? count) + 1, LAST_COUNT);
    this.appearSoon();
  }

  stop(): void {
    clearTimeout(this.pause);
    this.pause = undefined;
  }

  private appearSoon(): void {
    if (this.pause === undefined) this.appear();
    else this.isOutdated = true;
  }

  private person(): Person {
    const { isMuted, isCameraOn, handRaised } = useRoomStore.getState();
    return {
      userId: this.userId,
      handRaised,
      muted: isMuted,
      cameraOff: !isCameraOn,
      count: this.count,
    };
  }
}
