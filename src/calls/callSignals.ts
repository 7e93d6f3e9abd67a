import type { CallType } from './callStore';

/** How the other phone may reach this one. */
export type Candidate = {
  candidate: string;
  sdpMid: string | null;
  sdpMLineIndex: number | null;
};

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
  | {
      kind: 'offer';
      fromName: string;
      conversationId: string;
      callType: CallType;
      sdp: string;
      invitationId?: string;
    }
  | { kind: 'answer'; sdp: string }
  | { kind: 'ringing' }
  | { kind: 'busy' }
  | { kind: 'decline' }
  | { kind: 'cancel' }
  | { kind: 'end' };

/** What phones say to each other to make, change and end a call. */
export type CallSignal = (MediaSignal | ControlSignal) & {
  from?: string;
  /** The id of the caller's invitation. */
  callId?: string;
};
