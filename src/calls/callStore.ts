import { create } from 'zustand';

export type CallType = 'audio' | 'video';
export type CallStatus = 'idle' | 'outgoing' | 'incoming' | 'active';
export type ConnectionQuality = 'good' | 'fair' | 'poor';

/** Whom a call is with, and the chat that they share. */
export type CallPeer = {
  userId: string;
  displayName: string;
  avatarUrl: string | null;
  conversationId: string;
};

type CallFields = {
  /** The last call that was answered. */
  lastCall: { peer: CallPeer; callType: CallType; durationMs: number } | null;
  /** `incoming` and `outgoing`: not yet answered. */
  status: CallStatus;
  callType: CallType;
  peer: CallPeer | null;
  /** That of its invitation; null until the server has one. */
  callId: string | null;
  /** Answered here; the other phone is still to learn of it. */
  isAnswering: boolean;
  /** When the two first heard each other, in milliseconds. */
  startedAt: number | null;
  isMuted: boolean;
  isSpeakerOn: boolean;
  isCameraOn: boolean;
  cameraFacing: 'user' | 'environment';
  isScreenSharing: boolean;
  remoteScreenSharing: boolean;
  remoteCameraOff: boolean;
  remoteMuted: boolean;
  isRingingRemotely: boolean;
  /** Both phones have proved that nobody listens in between. */
  isProvedPrivate: boolean;
  /** Null until it was first measured. */
  connectionQuality: ConnectionQuality | null;
  lowData: boolean;
  isReconnecting: boolean;
  /** They would like to see each other. */
  videoUpgradeRequested: boolean;
  /** This person would, and waits for the answer. */
  videoUpgradePending: boolean;
  /** Goes up with every new picture, which views have to show anew. */
  remoteVideoVersion: number;
  /** What `LazyRTCView` draws. */
  localStreamUrl: string | null;
  remoteStreamUrl: string | null;
  /** Words for the person. */
  error: string | null;
};

type NewCall = { callType: CallType; peer: CallPeer; callId?: string | null };

type CallActions = {
  startCall: (call: NewCall) => void;
  receiveIncoming: (call: NewCall) => void;
  setActive: () => void;
  setMediaConnected: () => void;
  toggleMuted: () => void;
  toggleSpeaker: () => void;
  setCallType: (callType: CallType) => void;
  flipCamera: () => void;
  bumpRemoteVideo: () => void;
  /** For single fields. */
  patch: (fields: Partial<CallFields>) => void;
  /** Keeps only the last call. */
  reset: () => void;
};

const initial: CallFields = {
  lastCall: null,
  status: 'idle',
  callType: 'audio',
  peer: null,
  callId: null,
  isAnswering: false,
  startedAt: null,
  isMuted: false,
  isSpeakerOn: true,
  isCameraOn: true,
  cameraFacing: 'user',
  isScreenSharing: false,
  remoteScreenSharing: false,
  remoteCameraOff: false,
  remoteMuted: false,
  isRingingRemotely: false,
  isProvedPrivate: false,
  connectionQuality: null,
  lowData: false,
  isReconnecting: false,
  videoUpgradeRequested: false,
  videoUpgradePending: false,
  remoteVideoVersion: 0,
  localStreamUrl: null,
  remoteStreamUrl: null,
  error: null,
};

const begin = (
  status: CallStatus,
  { callType, peer, callId = null }: NewCall,
): CallFields => ({
  ...initial,
  status,
  callType,
  peer,
  callId,
  isSpeakerOn: callType === 'video',
});

/** The call between two people. Only `CallManager` and its parts write it. */
export const useCallStore = create<CallFields & CallActions>()((set) => ({
  ...initial,
  startCall: (call) => set(begin('outgoing', call)),
  receiveIncoming: (call) => set(begin('incoming', call)),
  setActive: () => set({ status: 'active' }),
  setMediaConnected: () =>
    set(({ startedAt }) => ({ startedAt: startedAt ?? Date.now() })),
  toggleMuted: () => set(({ isMuted }) => ({ isMuted: !isMuted })),
  toggleSpeaker: () =>
    set(({ isSpeakerOn }) => ({ isSpeakerOn: !isSpeakerOn })),
  setCallType: (callType) =>
    set({ callType, isSpeakerOn: callType === 'video' }),
  flipCamera: () =>
    set(({ cameraFacing }) => ({
      cameraFacing: cameraFacing === 'user' ? 'environment' : 'user',
    })),
  bumpRemoteVideo: () =>
    set(({ remoteVideoVersion }) => ({
      remoteVideoVersion: remoteVideoVersion + 1,
    })),
  patch: (fields) => set(fields),
  reset: () => set(({ lastCall }) => ({ ...initial, lastCall })),
}));

/** Somebody calls, and nobody here has answered yet. */
export const isUnanswered = ({
  status,
  isAnswering,
}: Pick<CallFields, 'status' | 'isAnswering'>): boolean =>
  status === 'incoming' && !isAnswering;

/** 01:05, and from an hour on 1:00:00. */
export function formatCallDuration(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  const hours = Math.floor(seconds / 3600);
  const minutes = twoDigits(Math.floor((seconds % 3600) / 60));
  const rest = `${minutes}:${twoDigits(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}
