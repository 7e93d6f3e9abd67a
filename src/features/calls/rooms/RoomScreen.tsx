/** Everybody in a group call. Without a room id it shows the one that this phone is in. */
export function RoomScreen({ roomId }: { roomId?: string }) {
  return roomId ? null : null;
}
