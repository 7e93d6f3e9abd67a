import type { CallPeer, CallType } from './callStore';

type Recovery = {
  /** Opens the screen of the call that it finds. */
  navigate?: boolean;
  invitationId?: string | null;
};

/**
 * Calls between two people. What is said about one call by a button, a notification
 * or a link names it by its id, and does nothing to any other.
 */
class CallManagerImpl {
  /** For the person who is signed in, until `teardown`. */
  init(userId: string): void {
    void userId;
  }

  teardown(): void {}

  /** Ends when the other phone has been asked, or it was given up. Never fails. */
  async startCall(peer: CallPeer, callType: CallType): Promise<void> {
    void [peer, callType];
  }

  async acceptCall(callId?: string): Promise<void> {
    void callId;
  }

  async declineCall(callId?: string): Promise<void> {
    void callId;
  }

  async hangUp(callId?: string): Promise<void> {
    void callId;
  }

  /** True when one rings now that reached this phone only through the server. */
  async recoverPendingInvitation(options: Recovery = {}): Promise<boolean> {
    void options;
    return false;
  }

  /** Calls that nobody took while the phone was away. Returns how many are new. */
  async recoverMissedInvitations(): Promise<number> {
    return 0;
  }

  /** Also one that never reached the application. */
  async declineFromNotification(
    conversationId: string,
    invitationId: string | null,
  ): Promise<void> {
    void [conversationId, invitationId];
  }

  toggleMuted(): void {}
  toggleSpeaker(): void {}
  toggleCamera(): void {}
  async flipCamera(): Promise<void> {}
  async toggleScreenShare(): Promise<void> {}
  async requestVideoUpgrade(): Promise<void> {}
  async respondToVideoUpgrade(accept: boolean): Promise<void> {
    void accept;
  }
}

export const CallManager = new CallManagerImpl();
