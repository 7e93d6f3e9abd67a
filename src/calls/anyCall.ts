import { useCallStore } from './callStore';
import { useRoomStore } from './rooms/roomStore';

/** Whether somebody talks on this phone or is about to, in twos or in a group. */
export const isAnyCallOn = (): boolean =>
  useCallStore.getState().status !== 'idle' ||
  useRoomStore.getState().status !== 'idle';
