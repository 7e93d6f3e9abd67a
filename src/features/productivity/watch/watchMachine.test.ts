import { expect, test } from 'vitest';

import {
  beginWatch,
  LAST_TURN,
  type Phase,
  placeAt,
  step,
  type Watch,
  type WatchDeed,
  type WatchEvent,
} from './watchMachine';

const VIDEO = 'aaaaaaaaaaa';
const OTHER = 'bbbbbbbbbbb';
const LENGTH = 3_600;
const TICK = 50;

/** The same chances in every run. */
function chances(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return state / 2 ** 31;
  };
}

/** A player as the video service has it: it obeys late, and loads after each skip. */
class Player {
  phase: Phase = 'loading';
  position = 0;
  private wants = false;
  private until: number;

  constructor(
    now: number,
    private readonly loads: () => number,
  ) {
    this.until = now + 2 * loads();
  }

  get isRunning(): boolean {
    return this.phase === 'playing';
  }

  play(now: number): void {
    if (this.isRunning) return;
    this.wants = true;
    this.load(now);
  }

  pause(): void {
    this.wants = false;
    if (this.phase !== 'ready') this.phase = 'paused';
  }

  seek(to: number, now: number): void {
    this.position = Math.min(LENGTH, to);
    if (this.phase === 'ready') this.wants = true;
    if (this.wants) this.load(now);
  }

  private load(now: number): void {
    this.phase = 'buffering';
    this.until = now + this.loads();
  }

  pass(now: number): void {
    if (this.isRunning) this.position += TICK / 1_000;
    if (now < this.until) return;
    if (this.phase === 'loading') this.phase = 'ready';
    if (this.phase === 'buffering') this.phase = 'playing';
  }
}

class Viewer {
  watch: Watch;
  player: Player;
  isHere = true;
  private video: string | null = null;
  private reported = '';

  constructor(
    readonly room: Room,
    readonly name: string,
    /** Nobody's clock says the same. */
    private readonly clock: number,
    private readonly loads: () => number,
  ) {
    this.watch = beginWatch(name, this.now);
    this.player = new Player(room.now, loads);
    room.send(this, { type: 'hello' });
  }

  get now(): number {
    return this.room.now + this.clock;
  }

  take(event: WatchEvent): void {
    const result = step(this.watch, event, this.now, this.room.chance());
    this.watch = result.watch;
    const shown = this.watch.showing?.videoId ?? null;
    if (shown !== this.video) {
      this.video = shown;
      this.player = new Player(this.room.now, this.loads);
    }
    result.deeds.forEach((deed) => this.obey(deed));
  }

  private obey(deed: WatchDeed): void {
    if (deed.do === 'play') this.player.play(this.room.now);
    if (deed.do === 'pause') this.player.pause();
    if (deed.do === 'seek') this.player.seek(deed.position, this.room.now);
    if (deed.do === 'send')
      this.room.send(this, { type: 'hear', word: deed.word });
  }

  pass(): void {
    this.player.pass(this.room.now);
    const { phase, position } = this.player;
    const isDue = this.room.now % 250 === 0;
    if (this.video && (isDue || this.reported !== phase)) {
      this.reported = phase;
      if (phase !== 'loading') this.take({ type: 'player', phase, position });
    }
    if (isDue) this.take({ type: 'time' });
  }
}

class Room {
  now = 0;
  viewers: Viewer[] = [];
  sent = 0;
  readonly chance: () => number;
  private under: { at: number; to: Viewer; event: WatchEvent }[] = [];

  constructor(
    seed: number,
    private readonly loss = 0,
  ) {
    this.chance = chances(seed);
  }

  join(name: string, { slow = 300 } = {}): Viewer {
    const loads = () => slow * (0.5 + this.chance());
    const clock = Math.floor(this.chance() * 1e9);
    const viewer = new Viewer(this, name, clock, loads);
    this.viewers.push(viewer);
    this.count();
    return viewer;
  }

  leave(viewer: Viewer): void {
    viewer.isHere = false;
    this.viewers = this.viewers.filter((one) => one !== viewer);
    this.count();
  }

  private count(): void {
    const event = { type: 'viewers', count: this.viewers.length } as const;
    for (const to of this.viewers)
      this.under.push({ at: this.now + 200, to, event });
  }

  send(from: Viewer, event: WatchEvent): void {
    if (event.type === 'hear') this.sent += 1;
    for (const to of this.viewers)
      if (to !== from && this.chance() >= this.loss)
        this.under.push({ at: this.now + 50 + 450 * this.chance(), to, event });
  }

  /** `look`: at every moment of it. */
  pass(seconds: number, look: () => void = () => undefined): void {
    for (const end = this.now + seconds * 1_000; this.now < end;) {
      this.now += TICK;
      const due = this.under.filter(({ at }) => at <= this.now);
      this.under = this.under.filter(({ at }) => at > this.now);
      for (const { to, event } of due) if (to.isHere) to.take(event);
      this.viewers.forEach((viewer) => viewer.pass());
      look();
    }
  }

  get apart(): number {
    const places = this.viewers.map(({ player }) => player.position);
    return Math.max(...places) - Math.min(...places);
  }
}

function threeWatching(seed: number, loss = 0) {
  const room = new Room(seed, loss);
  const [amal, omar, lina] = [
    room.join('amal'),
    room.join('omar', { slow: 900 }),
    room.join('lina'),
  ] as const;
  room.pass(1);
  amal.take({ type: 'choose', videoId: VIDEO });
  room.pass(12);
  return { room, amal, omar, lina };
}

const SEEDS = Array.from({ length: 40 }, (_, seed) => seed * 7_919 + 1);

test('people see the same, whoever skips, pauses or goes', () => {
  for (const seed of SEEDS) {
    const { room, amal, omar, lina } = threeWatching(seed, 0.05);
    const stayTogether = () => expect(room.apart, `${seed}`).toBeLessThan(2.5);
    stayTogether();
    room.pass(30, stayTogether);

    for (const [viewer, to] of [
      [lina, 900],
      [amal, 100],
      [omar, 1_500],
    ] as const) {
      viewer.player.seek(to, room.now);
      room.pass(8);
      stayTogether();
      expect(Math.abs(amal.player.position - to - 8), `${seed}`).toBeLessThan(
        3,
      );
    }
    lina.player.pause();
    room.pass(8);
    expect(room.viewers.map(({ player }) => player.phase)).toEqual(
      Array(3).fill('paused'),
    );
    stayTogether();
    omar.player.play(room.now);
    room.pass(8);
    expect(room.viewers.some(({ player }) => player.phase === 'paused')).toBe(
      false,
    );

    // The one who leads.
    room.leave(omar);
    const before = room.sent;
    room.pass(40, stayTogether);
    expect(room.sent - before).toBeGreaterThan(2);
    const late = room.join('zoe');
    room.pass(10);
    expect(late.player.position).toBeGreaterThan(1_500);
    stayTogether();
  }
});

test('a skip is everywhere within a second and a half', () => {
  for (const seed of SEEDS) {
    const { room, omar } = threeWatching(seed);
    omar.player.seek(900, room.now);
    room.pass(1.5);
    for (const { player } of room.viewers)
      expect(player.position, `${seed}`).toBeGreaterThan(899);
  }
});

test('the one who led is back before anybody has missed them', () => {
  for (const seed of SEEDS) {
    const { room, amal } = threeWatching(seed);
    room.leave(amal);
    const again = room.join('amal');
    room.pass(7);
    expect(again.player.isRunning, `${seed}`).toBe(true);
    expect(room.apart, `${seed}`).toBeLessThan(2.5);
  }
});

test('who comes sees the video that waits, and so do two who come at once', () => {
  for (const seed of SEEDS) {
    const room = new Room(seed);
    const videos = () =>
      room.viewers.map(({ watch }) => watch.showing?.videoId);
    const come = (name: string, videoId: string) => {
      const viewer = room.join(name);
      viewer.take({ type: 'offer', videoId });
      return viewer;
    };
    const first = come('omar', VIDEO);
    room.pass(10);
    for (const name of ['zoe', 'amal']) {
      come(name, OTHER);
      room.pass(2);
      expect(new Set(videos()), `${seed}`).toEqual(new Set([VIDEO]));
    }
    // Whoever came first is no longer needed.
    room.leave(first);
    room.pass(20);
    come('lina', OTHER);
    room.pass(2);
    expect(new Set(videos()), `${seed}`).toEqual(new Set([VIDEO]));
    expect(room.viewers.some(({ player }) => player.isRunning)).toBe(false);

    const together = new Room(seed);
    const [amal, lina] = [together.join('amal'), together.join('lina')];
    amal.take({ type: 'offer', videoId: VIDEO });
    lina.take({ type: 'offer', videoId: OTHER });
    for (const viewer of [amal, lina]) together.send(viewer, { type: 'hello' });
    together.pass(10);
    expect(amal.watch.showing?.videoId).toBe(lina.watch.showing?.videoId);
  }
});

test('two who do something at once end up with one of both', () => {
  for (const seed of SEEDS) {
    const { room, amal, lina } = threeWatching(seed);
    amal.player.seek(900, room.now);
    lina.take({ type: 'choose', videoId: OTHER });
    room.pass(12);
    const [first, ...others] = room.viewers.map(
      ({ watch }) => watch.showing?.videoId,
    );
    expect(others).toEqual([first, first]);
    expect(room.apart, `${seed}`).toBeLessThan(2.5);
  }
});

test.each([1, LAST_TURN / 2, LAST_TURN - 1, LAST_TURN])(
  'nobody has the last word, whatever turn they claim to have: %s',
  (turn) => {
    const { room, amal, omar, lina } = threeWatching(7);
    const word = { videoId: OTHER, playing: true, position: 0, by: 'zz', turn };
    omar.take({ type: 'hear', word });
    const late = room.join('zoe');
    late.take({ type: 'hear', word });
    room.pass(20);
    for (const [to, viewer] of [late, lina, amal].entries()) {
      viewer.player.seek(900 * (to + 1), room.now);
      room.pass(8);
      expect(room.apart).toBeLessThan(2.5);
      expect(lina.player.position).toBeGreaterThan(900 * (to + 1));
    }
  },
);

test('a call pauses one phone, which is with the others again afterwards', () => {
  for (const seed of SEEDS) {
    const { room, amal, omar } = threeWatching(seed);
    // The player may say so before anybody knows why.
    amal.player.pause();
    room.pass(0.2);
    amal.take({ type: 'hold' });
    room.pass(30);
    expect(omar.player.isRunning).toBe(true);
    expect(amal.player.phase).toBe('paused');
    expect(omar.watch.turn).toBe(1);

    amal.take({ type: 'release' });
    room.pass(8);
    expect(amal.player.isRunning).toBe(true);
    expect(room.apart).toBeLessThan(2.5);

    // Or she goes on during the call.
    amal.take({ type: 'hold' });
    room.pass(5);
    amal.player.play(room.now);
    room.pass(8);
    expect(room.apart).toBeLessThan(2.5);
    omar.player.pause();
    room.pass(5);
    expect(amal.player.phase).toBe('paused');
  }
});

test('who watches alone misses nothing of it', () => {
  const room = new Room(3);
  const amal = room.join('amal', { slow: 6_000 });
  room.pass(1);
  amal.take({ type: 'choose', videoId: VIDEO });
  room.pass(30);
  amal.take({ type: 'hold' });
  const { position } = amal.player;
  room.pass(300);
  amal.take({ type: 'release' });
  room.pass(12);
  expect(amal.player.isRunning).toBe(true);
  expect(amal.player.position - position).toBeLessThan(12);

  const omar = room.join('omar');
  room.pass(5);
  expect(omar.player.isRunning).toBe(true);
  expect(room.apart).toBeLessThan(2.5);
});

test.each([
  { away: 1.5, seeks: [] },
  { away: 2.5, seeks: [12.8] },
])('a phone $away s behind', ({ away, seeks }) => {
  let watch = beginWatch('amal', 0);
  const take = (event: WatchEvent, now: number) => {
    const result = step(watch, event, now, 0);
    watch = result.watch;
    return result.deeds;
  };
  const word = { videoId: VIDEO, playing: true, by: 'omar', turn: 1 };
  take({ type: 'offer', videoId: VIDEO }, 0);
  take({ type: 'player', phase: 'ready', position: 0 }, 0);
  take({ type: 'hear', word: { ...word, position: 0 } }, 0);
  const position = 12.8 - away;
  watch = {
    ...watch,
    player: { ...watch.player, phase: 'playing', position, at: 9_000 },
  };
  const deeds = take(
    { type: 'hear', word: { ...word, position: 12.5 } },
    9_000,
  );
  expect(
    deeds.flatMap((deed) => (deed.do === 'seek' ? [deed.position] : [])),
  ).toEqual(seeks);
  expect(watch.showing && placeAt(watch.showing, 9_000)).toBe(12.8);
});
