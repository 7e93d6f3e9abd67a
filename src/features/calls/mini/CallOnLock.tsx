import { useCallStore } from '../../../calls/callStore';
import { ReturnToCallBar } from './ReturnToCallBar';

/** Whoever left a call for the lock gets back to it without the PIN. */
export function CallOnLock() {
  const peer = useCallStore((call) => call.peer);
  return peer && <ReturnToCallBar isOnLock peer={peer} />;
}
