import { rtc } from '../../platform/rtc';
import type { Writers } from '../../sync/writers';
import {
  flag,
  id,
  nullable,
  number,
  type Row,
  rowShape,
} from '../../utils/rowShape';
import { sameData } from '../../utils/sameData';
import type { RoomLink } from './roomLink';
import type { RoomParticipant } from './roomStore';

const personShape = rowShape('person in a call', {
  userId: id,
  handRaised: nullable(flag),
  muted: nullable(flag),
  cameraOff: nullable(flag),
  /** Grows with each change. Older versions have none, and say everything in order. */
  count: nullable(number),
});

/** What people in a room say of themselves. Who they are they have to prove. */
export type Person = Row<typeof personShape>;

/** Nobody can say anything after which nothing else would count. */
export const LAST_COUNT = Number.MAX_SAFE_INTEGER;

/** It comes in two ways, and what was said earlier may come later. */
export const isNews = (said: Person, before: Person | undefined): boolean =>
  !before ||
  said.count === null ||
  before.count === null ||
  Math.min(said.count, LAST_COUNT) >= Math.min(before.count, LAST_COUNT);

function readPerson(key: string, said: unknown): Person | null {
  const person = personShape.read(said);
  return person && key.startsWith(`${person.userId}:`) ? person : null;
}

/** Everybody in the room's channel who shows themselves, by key. */
export function readPeople(
  presence: Record<string, unknown[]>,
): Map<string, Person> {
  const people = new Map<string, Person>();
  for (const [key, said] of Object.entries(presence))
    // Of a connection that was lost the server knows for a while.
    for (const one of said) {
      const person = readPerson(key, one);
      if (person && isNews(person, people.get(key))) people.set(key, person);
    }
  return people;
}

/** What somebody in the room's channel broadcast of themselves, or anything else. */
export function readSaid(
  payload: unknown,
): { key: string; person: Person } | null {
  const { key } = (payload ?? {}) as { key?: unknown };
  const person = typeof key === 'string' && readPerson(key, payload);
  return person ? { key: key as string, person } : null;
}

export const participantOf = (
  key: string,
  said: Person | undefined,
  {
    stream,
    isLost,
    provedUserId,
  }: Pick<RoomLink, 'stream' | 'isLost' | 'provedUserId'>,
  known: Writers,
): RoomParticipant => {
  const who = known[provedUserId ?? ''];
  return {
    key,
    userId: provedUserId,
    name: who?.name ?? '',
    avatarUrl: who?.avatarUrl ?? null,
    streamUrl: stream && rtc.addressOf(stream),
    handRaised: said?.handRaised ?? false,
    muted: said?.muted ?? false,
    isLost,
    // A camera that was switched on just now may still be on its way.
    cameraOff: said?.cameraOff || !stream?.getVideoTracks().length,
  };
};

/** Whoever hasn't changed stays the same object, and isn't drawn again. */
export function keepUnchanged(
  before: RoomParticipant[],
  now: RoomParticipant[],
): RoomParticipant[] {
  const kept = now.map((one) => {
    const last = before.find(({ key }) => key === one.key);
    return last && sameData(last, one) ? last : one;
  });
  const isSame =
    kept.length === before.length &&
    kept.every((one, at) => one === before[at]);
  return isSame ? before : kept;
}
