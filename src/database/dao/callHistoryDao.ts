export type CallHistoryEntry = {
  /** That of the call, where it is known. */
  id: string;
  peerUserId: string;
  peerName: string;
  conversationId: string | null;
  callType: 'audio' | 'video';
  direction: 'outgoing' | 'incoming';
  status: 'completed' | 'missed' | 'declined' | 'cancelled';
  startedAt: string;
  durationSeconds: number;
};

/** False when this call is there already. */
export async function recordCall(
  entry: Omit<CallHistoryEntry, 'id'> & { id?: string },
): Promise<boolean> {
  void entry;
  return false;
}
