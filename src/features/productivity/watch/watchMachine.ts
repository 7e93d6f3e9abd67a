/** What everybody sees, and since when. */
export type Showing = {
  videoId: string;
  playing: boolean;
  /** In seconds, at the time `at`. */
  position: number;
  /** By this phone's own clock. */
  at: number;
};

/** What the leading phone says. */
export type Word = {
  videoId: string;
  playing: boolean;
  position: number;
  /** Who leads. */
  by: string;
  /**
   * Counts what people did: the latest holds, and at 0 the video still waits for
   * somebody. A phone that doesn't count is obeyed.
   */
  turn: number | null;
};

/** `loading`: it hears nothing yet. `ready`: it has shown nothing yet. */
export type Phase =
  'loading' | 'ready' | 'playing' | 'paused' | 'buffering' | 'ended';

type Player = {
  phase: Phase;
  position: number;
  /** When it said so. */
  at: number;
  /** It has played since it was last asked to: a pause then has a reason. */
  hasRun: boolean;
  /** What it was asked last. */
  asked: { playing: boolean; at: number } | null;
  /** Where it was sent, until it gets there. */
  seek: { to: number; at: number } | null;
  /** Since when it stands still for no reason that is known here. */
  stoppedAt: number | null;
};

export type Watch = {
  me: string;
  showing: Showing | null;
  turn: number;
  /** Nobody, when the one who did is held up. */
  leader: string | null;
  takeOverAt: number;
  player: Player;
  /** A call or another application has paused this phone, and nobody else's. */
  isHeld: boolean;
  isAlone: boolean;
  /** When the person here did something that the player still has to follow. */
  begunAt: number | null;
  sent: Showing | null;
  /** When the others are to hear of it. */
  sendAt: number;
  /** What was done last has been said no more than once. */
  isNew: boolean;
  /** How long this phone takes to go on playing elsewhere, in seconds. */
  delay: number;
  soughtAt: number;
};

export type WatchEvent =
  | { type: 'offer'; videoId: string }
  | { type: 'choose'; videoId: string }
  | { type: 'player'; phase: Phase; position: number }
  | { type: 'hear'; word: Word }
  | { type: 'hello' }
  | { type: 'viewers'; count: number }
  | { type: 'hold' }
  | { type: 'release' }
  | { type: 'time' };

export type WatchDeed =
  | { do: 'play' }
  | { do: 'pause' }
  | { do: 'seek'; position: number }
  | { do: 'send'; word: Word };

const BEAT_MS = 6_000;
const SILENCE_MS = 12_000;
const SILENCE_BY_CHANCE_MS = 3_000;
/** What is heard was said a moment ago. */
const ON_ITS_WAY = 0.3;
/** In seconds. Together they are what two people may be apart. */
const MOST_BEHIND = 1.6;
const MOST_AHEAD = 0.8;
/** More than a player's reports are wrong by: somebody has skipped. */
const SKIP = 1;
/** A player that was told something says the old for so long. */
const OBEY_MS = 1_500;
const ASK_AGAIN_MS = 5_000;
const SEEK_MS = 6_000;
const SETTLE_MS = 2_500;
/** Whatever pauses a phone is known by then. */
const WHY_STOPPED_MS = 350;
const BEGIN_MS = 5_000;
const SOONEST_SEND_MS = 250;
const REPEAT_MS = 500;
const CORRECT_MS = 1_000;
const ANSWER_MS = 150;
/** Whoever asks and hears nothing by then gets an answer from another phone. */
const ANSWERED_MS = 1_000;
/** After it they begin anew: no number that a phone says can be the last of all. */
export const LAST_TURN = 1_000_000_000;
/** At its end every player stops by itself. */
const NEAR_END = 8;

const newPlayer = (now: number): Player => ({
  phase: 'loading',
  position: 0,
  at: now,
  hasRun: false,
  asked: null,
  seek: null,
  stoppedAt: null,
});

export const beginWatch = (me: string, now: number): Watch => ({
  me,
  showing: null,
  turn: 0,
  leader: null,
  takeOverAt: Infinity,
  player: newPlayer(now),
  isHeld: false,
  isAlone: true,
  begunAt: null,
  sent: null,
  sendAt: Infinity,
  isNew: false,
  delay: 0,
  soughtAt: -Infinity,
});

export const placeAt = (showing: Showing, now: number): number =>
  showing.position + (showing.playing ? (now - showing.at) / 1_000 : 0);

/** Where a phone is to be that hears this now. */
export const positionNow = (
  word: Pick<Word, 'playing' | 'position'>,
): number => (word.playing ? word.position + ON_ITS_WAY : word.position);

const turnAfter = (turn: number): number => (turn % LAST_TURN) + 1;

/** Of two turns in a circle, the one that the other reaches sooner. */
const isLater = (turn: number, than: number): boolean => {
  if (turn === 0) return false;
  const ahead = (turn - than + LAST_TURN) % LAST_TURN;
  return than === 0 || (ahead > 0 && ahead < LAST_TURN / 2);
};

/**
 * People see one video in step. One phone leads: the one whose person did something
 * last. The others go where it says, and it goes where its person's player is.
 */
class Step {
  readonly deeds: WatchDeed[] = [];

  constructor(
    readonly watch: Watch,
    private readonly now: number,
    private readonly chance: number,
  ) {}

  take(event: WatchEvent): void {
    const { watch } = this;
    this.keepPace();
    switch (event.type) {
      case 'offer':
        this.offer(event.videoId);
        break;
      case 'choose':
        this.act({ videoId: event.videoId, playing: true, position: 0 });
        break;
      case 'player':
        this.look(event.phase, event.position);
        break;
      case 'hear':
        this.hear(event.word);
        break;
      case 'hello':
        // Whoever comes sees what waits here.
        if (watch.turn === 0 && watch.showing) watch.leader ??= watch.me;
        this.sendBy(this.now + ANSWER_MS);
        this.awaitWord(ANSWERED_MS);
        break;
      case 'viewers':
        watch.isAlone = event.count <= 1;
        break;
      case 'hold':
        this.hold();
        break;
      case 'release':
        watch.isHeld = false;
        break;
      case 'time':
        this.findReason();
    }
    this.follow();
    this.lead();
  }

  /** Whose player the others wait for, instead of leaving it behind. */
  private get setsPace(): boolean {
    const { isAlone, begunAt } = this.watch;
    const isBeginning = begunAt !== null && this.now - begunAt < BEGIN_MS;
    return isAlone || isBeginning;
  }

  private keepPace(): void {
    const { showing, player } = this.watch;
    if (showing?.playing && player.phase !== 'playing' && this.setsPace)
      this.watch.showing = { ...showing, at: this.now };
  }

  /** An invitation is to what people watch by now. */
  private offer(videoId: string): void {
    const { turn, leader, isAlone, showing } = this.watch;
    const still = { videoId, playing: false, position: 0 };
    if (turn === 0 && leader === null) this.show({ ...still, at: this.now });
    else if (isAlone && showing?.videoId !== videoId) this.act(still);
  }

  /** The person here did something. */
  private act(changes: Partial<Omit<Showing, 'at'>>): void {
    const { watch, now } = this;
    const before = watch.showing;
    const showing = {
      videoId: '',
      playing: false,
      position: 0,
      ...before,
      ...changes,
      at: now,
    };
    this.show(showing);
    this.needsNoAsking(showing.playing);
    watch.turn = turnAfter(watch.turn);
    watch.leader = watch.me;
    watch.isHeld = false;
    watch.begunAt = now;
    watch.isNew = true;
    this.sendBy(now);
  }

  /** It does so already, or is about to. */
  private needsNoAsking(playing: boolean): void {
    const { watch } = this;
    const asked = { playing, at: -Infinity };
    watch.player = { ...watch.player, asked };
  }

  private show(showing: Showing): void {
    const { watch } = this;
    if (watch.showing?.videoId !== showing.videoId)
      watch.player = newPlayer(this.now);
    watch.showing = showing;
  }

  private look(phase: Phase, reported: number): void {
    const { watch, now } = this;
    const before = watch.player;
    const elapsed = (now - before.at) / 1_000;
    const wasShown = before.phase !== 'loading' && before.phase !== 'ready';
    const expected =
      before.position + (before.phase === 'playing' ? elapsed : 0);
    const isSkip =
      wasShown &&
      (reported > expected + SKIP || reported < before.position - SKIP);

    const player = { ...before, phase, position: reported, at: now };
    watch.player = player;
    // Its frame has been loaded anew.
    if (phase === 'loading') {
      watch.player = newPlayer(now);
      return;
    }
    if (phase === 'playing') player.hasRun = true;
    const { showing, isHeld } = watch;
    const needsReason = showing?.playing && player.hasRun && !isHeld;
    if (phase !== 'paused') player.stoppedAt = null;
    else if (needsReason) player.stoppedAt ??= now;

    const { seek } = player;
    if (seek) {
      const since = (now - seek.at) / 1_000;
      const isThere =
        reported > seek.to - SKIP && reported < seek.to + since + SKIP;
      if (isThere || now - seek.at > SEEK_MS) player.seek = null;
      if (isThere || !isSkip) return;
    }
    if (!showing || isHeld) return this.lookWhileHeld(phase, reported);
    if (phase === 'ended') {
      if (showing.playing)
        watch.showing = {
          ...showing,
          playing: false,
          position: reported,
          at: now,
        };
      this.needsNoAsking(false);
      // The others get there by themselves.
      watch.sent = watch.showing;
      return;
    }
    if (isSkip) {
      player.seek = null;
      const playing = phase === 'playing' || showing.playing;
      return this.act({ position: reported, playing });
    }
    if (phase === 'playing' && !showing.playing) {
      if (!this.isStill(false)) this.act({ playing: true, position: reported });
      else this.ask(false);
    } else if (phase === 'playing' && this.setsPace) {
      watch.showing = { ...showing, position: reported, at: now };
      if (reported > showing.position && watch.begunAt !== now)
        watch.begunAt = null;
    }
  }

  /** Whoever presses play again wants to be where the others are. */
  private lookWhileHeld(phase: Phase, position: number): void {
    const { watch } = this;
    if (!watch.isHeld || phase !== 'playing' || this.isStill(false)) return;
    watch.isHeld = false;
    if (!watch.showing?.playing) this.act({ playing: true, position });
  }

  /** The player was asked for this a moment ago, and may not have done it yet. */
  private isStill(playing: boolean): boolean {
    const { asked } = this.watch.player;
    return asked?.playing === playing && this.now - asked.at < OBEY_MS;
  }

  /** It stopped, and nothing else than its person can be the reason. */
  private findReason(): void {
    const { player, isHeld } = this.watch;
    if (player.stoppedAt === null || isHeld) return;
    if (this.now - player.stoppedAt < WHY_STOPPED_MS) return;
    player.stoppedAt = null;
    this.act({ playing: false, position: player.position });
  }

  private hold(): void {
    const { watch } = this;
    if (!watch.showing?.playing) return;
    watch.isHeld = true;
    watch.player = { ...watch.player, stoppedAt: null };
    if (watch.leader === watch.me) {
      watch.leader = null;
      this.awaitSilence();
    }
    this.ask(false);
  }

  private hear(word: Word): void {
    const { watch, now } = this;
    const turn = word.turn ?? turnAfter(watch.turn);
    const isNews = isLater(turn, watch.turn);
    if (!isNews && (turn !== watch.turn || !this.mayLead(word.by))) return;

    const { videoId, playing } = word;
    const { showing } = watch;
    const position = positionNow(word);
    const isElsewhere =
      showing?.videoId !== videoId ||
      Math.abs(placeAt(showing, now) - position) > MOST_AHEAD;
    if (isElsewhere) watch.soughtAt = -Infinity;
    this.show({ videoId, playing, position, at: now });
    watch.turn = turn;
    watch.leader = word.by;
    watch.begunAt = null;
    watch.isAlone = false;
    watch.sendAt = Infinity;
    if (isNews) watch.player = { ...watch.player, stoppedAt: null };
    this.awaitSilence();
  }

  /** Of two who did something at once, all choose the same. */
  private mayLead(userId: string): boolean {
    const { leader, me, takeOverAt } = this.watch;
    if (leader === null || userId >= leader) return true;
    return leader !== me && this.now > takeOverAt - SILENCE_BY_CHANCE_MS;
  }

  private awaitSilence(): void {
    this.watch.takeOverAt = Infinity;
    this.awaitWord(SILENCE_MS);
  }

  /** Of the one who leads. Another phone takes over when there is none. */
  private awaitWord(ms: number): void {
    const { watch, now, chance } = this;
    const end = now + ms + chance * SILENCE_BY_CHANCE_MS;
    watch.takeOverAt = Math.min(watch.takeOverAt, end);
  }

  /** Brings the player to what everybody sees. */
  private follow(): void {
    const { watch, now } = this;
    const { showing, player } = watch;
    if (!showing || watch.isHeld || player.phase === 'loading') return;
    const place = placeAt(showing, now);
    if (player.phase === 'ended' && place > player.position - NEAR_END) return;

    if (showing.playing) this.start();
    else this.stop();
    this.catchUp(place);
  }

  private start(): void {
    const { phase, asked, stoppedAt } = this.watch.player;
    if (phase === 'playing' || phase === 'buffering') {
      // Whoever stopped it may have been overruled: it can be stopped again.
      if (!asked?.playing) this.needsNoAsking(true);
      return;
    }
    if (stoppedAt !== null) return;
    // A browser may refuse until somebody touches the page.
    if (!asked?.playing || this.now - asked.at > ASK_AGAIN_MS) this.ask(true);
  }

  /** Once: whatever plays after that does so because its person wants it. */
  private stop(): void {
    const { phase, asked } = this.watch.player;
    const isOn = phase === 'playing' || phase === 'buffering';
    if (isOn && asked?.playing !== false) this.ask(false);
  }

  private catchUp(place: number): void {
    const { watch, now } = this;
    const { player, showing } = watch;
    if (player.seek || player.stoppedAt !== null) return;
    if (now - watch.soughtAt < SETTLE_MS) return;
    // Nobody can tell yet where it goes on.
    if (player.phase === 'buffering') return;
    const isRunning = player.phase === 'playing';
    const here = player.position + (isRunning ? (now - player.at) / 1_000 : 0);
    const behind = place - here;
    if (behind <= MOST_BEHIND && behind >= -MOST_AHEAD) return;

    const isSoon = now - watch.soughtAt < 4 * SETTLE_MS;
    if (isRunning && isSoon)
      watch.delay = Math.min(4, Math.max(0, watch.delay + behind));
    const to = Math.max(0, place + (showing?.playing ? watch.delay : 0));
    watch.soughtAt = now;
    watch.player = { ...player, seek: { to, at: now } };
    this.deeds.push({ do: 'seek', position: to });
    // A video that hasn't begun would by being sent somewhere.
    if (!showing?.playing) this.ask(false);
  }

  private ask(playing: boolean): void {
    const { watch, now } = this;
    watch.player = {
      ...watch.player,
      asked: { playing, at: now },
      hasRun: false,
    };
    this.deeds.push({ do: playing ? 'play' : 'pause' });
  }

  private sendBy(time: number): void {
    this.watch.sendAt = Math.min(this.watch.sendAt, time);
  }

  private lead(): void {
    const { watch, now } = this;
    const { showing, sent, player, me } = watch;
    if (watch.leader !== me) {
      watch.sendAt = Infinity;
      const isReady = player.phase !== 'loading' && !watch.isHeld;
      if (!showing || !isReady || now < watch.takeOverAt) return;
      watch.leader = me;
      watch.sendAt = now;
    }
    if (!showing) return;
    const soonest = (sent?.at ?? -Infinity) + SOONEST_SEND_MS;
    if (sent) {
      const isOff =
        Math.abs(placeAt(sent, now) - placeAt(showing, now)) > MOST_AHEAD / 2;
      if (isOff) this.sendBy(sent.at + CORRECT_MS);
    }
    if (now < Math.max(watch.sendAt, soonest)) return;
    const position = placeAt(showing, now);
    // What was done just now is said twice: one of them may get lost.
    watch.sendAt = now + (watch.isNew ? REPEAT_MS : BEAT_MS);
    watch.isNew = false;
    watch.sent = { ...showing, position, at: now };
    const { videoId, playing } = showing;
    const { turn } = watch;
    const word = { videoId, playing, position, by: me, turn };
    this.deeds.push({ do: 'send', word });
  }
}

/** `chance`: from 0 to 1. */
export function step(
  watch: Watch,
  event: WatchEvent,
  now: number,
  chance = Math.random(),
): { watch: Watch; deeds: WatchDeed[] } {
  const next = new Step({ ...watch }, now, chance);
  next.take(event);
  return { watch: next.watch, deeds: next.deeds };
}
