import type { CallType } from '../callStore';

const ADDRESS = 'ovuwendral://room/';

type Entry = {
  /**
   * Came by the room's link, which strangers may have sent: nobody hears or sees them
   * before they want it.
   */
  isQuiet?: boolean;
};

/**
 * Group calls of up to four people, each connected with each. The room store tells
 * what comes of it.
 */
class RoomManagerImpl {
  linkFor = (roomId: string): string => ADDRESS + roomId;

  /** For people without a common chat. Fails with words for the person. */
  async createLinkRoom(callType: CallType): Promise<string> {
    throw new Error(callType);
  }

  /** Everybody in the chat is invited. Fails with words for the person. */
  async startGroupCall(
    conversationId: string,
    callType: CallType,
    title: string,
  ): Promise<string> {
    throw new Error(conversationId + callType + title);
  }

  /**
   * Does nothing where this phone is in it already. Leaves any other room. The store's
   * `failure` says what went wrong.
   */
  join(roomId: string, { isQuiet = false }: Entry = {}): void {
    void [roomId, isQuiet];
  }

  /** Whatever it waits for; everything is off when it returns. */
  leave(): void {}

  toggleHand(): void {}
  toggleMuted(): void {}
  toggleCamera(): void {}
  flipCamera(): void {}
  toggleSpeaker(): void {}
}

export const RoomManager = new RoomManagerImpl();
