/** Somebody has started a group call: who it is, and what to answer. */
export const RoomInviteScreen = () => null;
