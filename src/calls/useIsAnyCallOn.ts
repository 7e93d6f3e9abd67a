import { useCallStore } from './callStore';
import { useRoomStore } from './rooms/roomStore';

/** The same as `isAnyCallOn`, for what is drawn. */
export function useIsAnyCallOn(): boolean {
  const isCallOn = useCallStore(({ status }) => status !== 'idle');
  const isRoomOn = useRoomStore(({ status }) => status !== 'idle');
  return isCallOn || isRoomOn;
}
