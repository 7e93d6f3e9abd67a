import { create } from 'zustand';

import type { CameraFacing } from '../../platform/rtc.types';
import type { CallType } from '../callStore';

/** With the person who holds the phone. */
export const MAX_ROOM_SIZE = 4;

export type RoomParticipant = {
  /** One person may be there with two phones. */
  key: string;
  /** Null until they have proved who they are. */
  userId: string | null;
  /** As this phone knows them. Empty until then. */
  name: string;
  avatarUrl: string | null;
  /** Null until something is heard or seen of them. */
  streamUrl: string | null;
  handRaised: boolean;
  muted: boolean;
  /** They were heard and aren't now. */
  isLost: boolean;
  /** Their picture would be black. */
  cameraOff: boolean;
};

export type RoomInvite = {
  roomId: string;
  callType: CallType;
  title: string;
  fromName: string;
  /** Empty for a room without a chat. */
  conversationId: string;
};

type RoomFields = {
  status: 'idle' | 'joining' | 'active';
  roomId: string | null;
  callType: CallType;
  title: string;
  conversationId: string | null;
  /** The others, in the order in which they came. */
  participants: RoomParticipant[];
  localStreamUrl: string | null;
  isMuted: boolean;
  isCameraOn: boolean;
  cameraFacing: CameraFacing;
  isSpeakerOn: boolean;
  handRaised: boolean;
  startedAt: number | null;
  invite: RoomInvite | null;
  /** Why the person isn't in the room that they wanted to join last. */
  failure: { roomId: string; message: string } | null;
};

export type Room = {
  roomId: string;
  callType: CallType;
  title: string;
  conversationId: string | null;
};

type RoomActions = {
  setJoining: (room: Room) => void;
  setActive: () => void;
  setParticipants: (participants: RoomParticipant[]) => void;
  setLocalStreamUrl: (localStreamUrl: string | null) => void;
  patch: (fields: Partial<RoomFields>) => void;
  setInvite: (invite: RoomInvite | null) => void;
  /** An invitation that came meanwhile stays. */
  reset: () => void;
};

const initial: RoomFields = {
  status: 'idle',
  roomId: null,
  callType: 'video',
  title: '',
  conversationId: null,
  participants: [],
  localStreamUrl: null,
  isMuted: false,
  isCameraOn: true,
  cameraFacing: 'user',
  isSpeakerOn: true,
  handRaised: false,
  startedAt: null,
  invite: null,
  failure: null,
};

/** The group call that this phone is in, or is invited to. */
export const useRoomStore = create<RoomFields & RoomActions>()((set) => ({
  ...initial,
  setJoining: (room) => set({ ...initial, ...room, status: 'joining' }),
  setActive: () =>
    set(({ startedAt }) => ({
      status: 'active',
      startedAt: startedAt ?? Date.now(),
    })),
  setParticipants: (participants) => set({ participants }),
  setLocalStreamUrl: (localStreamUrl) => set({ localStreamUrl }),
  patch: (fields) => set(fields),
  setInvite: (invite) => set({ invite }),
  reset: () => set(({ invite }) => ({ ...initial, invite })),
}));

/** Null while this phone is in no room, or doesn't know it yet. */
export const joinedRoomId = ({ status, roomId }: RoomFields): string | null =>
  status === 'idle' ? null : roomId;
