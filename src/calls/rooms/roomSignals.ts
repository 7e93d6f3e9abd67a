import { type Candidate, isCandidate } from '../callSignals';

/** What two phones in a room say to each other about their connection. */
export type RoomSignal =
  | { type: 'offer'; sdp: string }
  /** `version`: that of the offer which it answers. */
  | { type: 'answer'; sdp: string; version?: number }
  | { type: 'ice'; candidate: Candidate }
  /** Only one of the two makes offers. The other asks for one that it misses. */
  | { type: 'ask' };

/** Everybody in the room's channel hears all of them. */
export type AddressedSignal = RoomSignal & { from: string; to: string };

/** Anybody with the room's link can send anything. */
export function isRoomSignal(value: unknown): value is AddressedSignal {
  if (typeof value !== 'object' || value === null) return false;
  const { type, from, to, sdp, candidate } = value as Record<string, unknown>;
  if (typeof from !== 'string' || typeof to !== 'string') return false;
  if (type === 'offer' || type === 'answer') return typeof sdp === 'string';
  if (type === 'ice') return isCandidate(candidate);
  return type === 'ask';
}
