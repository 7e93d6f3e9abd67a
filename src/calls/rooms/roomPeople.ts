import { rtc } from '../../platform/rtc';
import type { Writers } from '../../sync/writers';
import { flag, id, nullable, type Row, rowShape } from '../../utils/rowShape';
import { sameData } from '../../utils/sameData';
import type { RoomLink } from './roomLink';
import type { RoomParticipant } from './roomStore';

const personShape = rowShape('person in a call', {
  userId: id,
  handRaised: nullable(flag),
  muted: nullable(flag),
  cameraOff: nullable(flag),
});

/** What people in a room say of themselves. Who they are they have to prove. */
export type Person = Row<typeof personShape>;

/** Everybody in the room's channel who shows themselves, by key. */
export function readPeople(
  presence: Record<string, unknown[]>,
): Map<string, Person> {
  const people = new Map<string, Person>();
  for (const [key, said] of Object.entries(presence)) {
    // Of a connection that was lost the server knows for a while: the newest counts.
    const person = said
      .map(personShape.read)
      .filter((one) => one && key.startsWith(`${one.userId}:`))
      .at(-1);
    if (person) people.set(key, person);
  }
  return people;
}

export const participantOf = (
  key: string,
  { handRaised, muted, cameraOff }: Person,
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
    handRaised: handRaised ?? false,
    muted: muted ?? false,
    isLost,
    // A camera that was switched on just now may still be on its way.
    cameraOff: cameraOff || !stream?.getVideoTracks().length,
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
