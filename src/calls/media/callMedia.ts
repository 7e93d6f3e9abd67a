import type { MediaSignal } from '../callSignals';
import type { CallPeer, CallType } from '../callStore';

export type CallMediaSettings = {
  peer: CallPeer;
  callType: CallType;
  /** Only the caller makes new offers when the link is lost. */
  isCaller: boolean;
  /** To the other phone. Fails when neither way got through. */
  send: (signal: MediaSignal) => Promise<unknown>;
  /** They hear each other, for the first time. */
  onConnected: () => void;
  /** The link was lost for too long. */
  onDropped: () => void;
  /** Notes what happened, for reports on calls that fail. */
  trace: (mark: string) => void;
};

/**
 * The sound and picture of one call: microphone and camera, the connection to the
 * other phone, and what people switch meanwhile. It writes the call store's fields
 * about them, and reads there whether the person is muted.
 */
export interface CallMedia {
  /** While it rings: whoever answers shouldn't wait for what can be fetched now. */
  prepare(): void;
  /** Microphone and camera. Fails with words for the person. */
  open(): Promise<void>;
  /** Complete: with the addresses that were found in time. */
  createOffer(): Promise<string>;
  createAnswer(offer: string): Promise<string>;
  takeAnswer(answer: string): Promise<void>;
  /** The other phone has the offer or answer: addresses found since may follow. */
  sendCandidates(): void;
  /** From the other phone, about this call. In any order, at any time. */
  handle(signal: MediaSignal): Promise<void>;
  /** The call is answered: both may say now that they are muted, or restart the link. */
  begin(): void;
  /** Something has changed that may have cut the link: looks at once. */
  checkLink(): void;
  toggleMuted(): void;
  toggleSpeaker(): void;
  toggleCamera(): void;
  flipCamera(): Promise<void>;
  toggleScreenShare(): Promise<void>;
  requestVideoUpgrade(): Promise<void>;
  respondToVideoUpgrade(accept: boolean): Promise<void>;
  /** Everything is off when it returns. */
  close(): void;
}

export function createCallMedia(settings: CallMediaSettings): CallMedia {
  void settings;
  throw new Error('Calls are not built yet');
}
