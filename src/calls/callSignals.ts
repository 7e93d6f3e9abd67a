import { nullable, number, type Row, rowShape, text } from '../utils/rowShape';

const candidateShape = rowShape('way to reach a phone', {
  candidate: text,
  sdpMid: nullable(text),
  sdpMLineIndex: nullable(number),
});

/** How the other phone may reach this one. */
export type Candidate = Row<typeof candidateShape>;

/** A phone that is handed anything else ends the application. */
export const isCandidate = (value: unknown): value is Candidate =>
  candidateShape.read(value) !== null;

/** About a call's sound and picture. */
export type MediaSignal =
  | { kind: 'ice'; candidate: Candidate }
  | { kind: 'media-state'; mic?: boolean; camera?: boolean; screen?: boolean }
  | { kind: 'reoffer'; sdp: string }
  /** `version`: that of the offer which it answers. */
  | { kind: 'reanswer'; sdp: string; version?: number }
  | { kind: 'restart-ice' }
  | { kind: 'video-upgrade-request' }
  | { kind: 'video-upgrade-response'; accepted: boolean };

/** About the call itself. */
export type ControlSignal =
  /** Only says where to look: what counts is the invitation that the server has. */
  | { kind: 'offer' }
  | { kind: 'answer'; sdp: string }
  | { kind: 'ringing' | 'busy' | 'decline' | 'cancel' | 'end' };

/** What phones say to each other to make, change and end a call. */
export type CallSignal = (MediaSignal | ControlSignal) & {
  from?: string;
  /** The id of the caller's invitation. */
  callId: string;
};

const NO_FIELDS = {};
const WITH_SDP = { sdp: ['string'] };

/** What `typeof` may say of each field. */
const FIELDS: Record<CallSignal['kind'], Record<string, string[]>> = {
  offer: NO_FIELDS,
  answer: WITH_SDP,
  ringing: NO_FIELDS,
  busy: NO_FIELDS,
  decline: NO_FIELDS,
  cancel: NO_FIELDS,
  end: NO_FIELDS,
  ice: { candidate: ['object'] },
  'media-state': {
    mic: ['boolean', 'undefined'],
    camera: ['boolean', 'undefined'],
    screen: ['boolean', 'undefined'],
  },
  reoffer: WITH_SDP,
  reanswer: { ...WITH_SDP, version: ['number', 'undefined'] },
  'restart-ice': NO_FIELDS,
  'video-upgrade-request': NO_FIELDS,
  'video-upgrade-response': { accepted: ['boolean'] },
};

/** Anybody who is signed in can send any phone anything. */
export function isCallSignal(value: unknown): value is CallSignal {
  if (typeof value !== 'object' || value === null) return false;
  const signal = value as Record<string, unknown>;
  const { kind, callId, from = '' } = signal;
  if (typeof callId !== 'string' || typeof from !== 'string') return false;
  if (typeof kind !== 'string' || !Object.hasOwn(FIELDS, kind)) return false;
  const fields = Object.entries(FIELDS[kind as CallSignal['kind']]);
  return (
    fields.every(([name, types]) => types.includes(typeof signal[name])) &&
    (kind !== 'ice' || isCandidate(signal.candidate))
  );
}
