import { t } from '../../i18n';
import { callDevice } from '../../platform/callDevice';
import { supabase } from '../../services/supabase';
import { type CallType, useCallStore } from '../callStore';
import { dismissRoomInvite, RING_MS } from './roomInvitations';
import { createRoom, endRoom, inviteToRoom } from './roomService';
import { RoomSession } from './roomSession';
import { type Room, type RoomInvite, useRoomStore } from './roomStore';

const ADDRESS = 'ovuwendral://room/';

type Entry = {
  /**
   * Came by the room's link, which strangers may have sent: nobody hears or sees them
   * before they want it.
   */
  isQuiet?: boolean;
  /** Wanted a voice call, where somebody else had just started one with pictures. */
  isUnseen?: boolean;
};

const store = useRoomStore.getState;

const roomOf = (invite: RoomInvite): Room => ({
  roomId: invite.roomId,
  callType: invite.callType,
  title: invite.title,
  conversationId: invite.conversationId || null,
});

/** Rings also where the application is closed. Nobody waits for either. */
function callEverybody({ roomId, conversationId }: Room): void {
  inviteToRoom(roomId).catch((error: unknown) =>
    console.warn('[RoomManager] Could not invite the group:', error),
  );
  supabase.functions
    .invoke('push-notify', {
      body: { kind: 'group_call', conversationId, roomId },
    })
    .catch(() => undefined);
}

/**
 * Group calls of up to four people, each connected with each. The room store tells
 * what comes of it.
 */
class RoomManagerImpl {
  private session: RoomSession | null = null;
  /** Nobody has to ask the server what it is. */
  private created: Room | null = null;
  /** Its chat hears of it once somebody is there to talk to. */
  private uncalled: Room | null = null;

  linkFor = (roomId: string): string => ADDRESS + roomId;

  /** For people without a common chat. Fails with words for the person. */
  async createLinkRoom(callType: CallType): Promise<string> {
    const title = t('chat', 'groupCall');
    this.created = await createRoom({ conversationId: null, callType, title });
    return this.created.roomId;
  }

  /**
   * Joining it rings for everybody in the chat. Where somebody else starts a call there at
   * the same moment, it is that one. Fails with words for the person.
   */
  async startGroupCall(
    conversationId: string,
    callType: CallType,
    title: string,
  ): Promise<string> {
    this.created = await createRoom({ conversationId, callType, title });
    this.uncalled = this.created;
    return this.created.roomId;
  }

  /**
   * Does nothing where this phone is in it already. Leaves any other room. The store's
   * `failure` says what went wrong.
   */
  join(
    roomId: string,
    { isQuiet = false, isUnseen = isQuiet }: Entry = {},
  ): void {
    const { invite, status, roomId: present } = store();
    dismissRoomInvite();
    if (status !== 'idle' && present === roomId) return;
    this.leave();
    const fail = (message: string) => {
      this.leave();
      store().patch({ failure: { roomId, message } });
    };
    if (useCallStore.getState().status !== 'idle')
      return fail(t('roomNotice', 'finishCallFirst'));

    const invited = invite && roomOf(invite);
    const known = [this.created, invited].find(
      (room) => room?.roomId === roomId,
    );
    store().setJoining(
      known ?? { roomId, callType: 'video', title: '', conversationId: null },
    );
    store().patch({ isMuted: isQuiet, isCameraOn: !isUnseen });
    this.session = new RoomSession(roomId, fail);
    void this.enter(this.session, known ?? null);
  }

  /** Whatever it waits for; everything is off when it returns. */
  leave(): void {
    this.stopRing();
    this.session?.close();
    this.session = null;
    store().reset();
  }

  /** Phones that still ring for this one would ring for nobody. */
  private stopRing(): void {
    const { roomId, conversationId, participants, startedAt } = store();
    if (roomId === null || roomId !== this.created?.roomId) return;
    const isRinging = startedAt !== null && Date.now() - startedAt < RING_MS;
    if (isRinging && conversationId !== null && participants.length === 0)
      endRoom(roomId).catch(() => undefined); // It ends by itself.
  }

  private async enter(session: RoomSession, known: Room | null) {
    const isIn = await session.join(known);
    if (!isIn || !known || known !== this.uncalled) return;
    this.uncalled = null;
    callEverybody(known);
  }

  toggleHand(): void {
    store().patch({ handRaised: !store().handRaised });
    this.session?.showSelf();
  }

  toggleMuted(): void {
    store().patch({ isMuted: !store().isMuted });
    this.session?.setMuted();
  }

  toggleCamera(): void {
    if (store().callType !== 'video') return;
    store().patch({ isCameraOn: !store().isCameraOn });
    void this.session?.followCamera();
  }

  flipCamera(): void {
    this.session
      ?.flipCamera()
      .catch((error: unknown) =>
        console.warn('[RoomManager] Could not turn the camera:', error),
      );
  }

  toggleSpeaker(): void {
    if (!this.session) return;
    const isSpeakerOn = !store().isSpeakerOn;
    store().patch({ isSpeakerOn });
    callDevice.setCallAudio(true, isSpeakerOn);
  }
}

export const RoomManager = new RoomManagerImpl();
