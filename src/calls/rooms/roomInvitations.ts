import { type RoomInvite, useRoomStore } from './roomStore';

/** As the server told it, by a push or while this phone listens. It rings for 45 seconds. */
export function takeRoomInvite(invite: RoomInvite): void {
  useRoomStore.getState().setInvite(invite);
}

/** Hushes the phone, too. Nobody hears of it. */
export function dismissRoomInvite(): void {
  useRoomStore.getState().setInvite(null);
}
