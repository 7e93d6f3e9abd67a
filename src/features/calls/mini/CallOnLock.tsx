import { useCallStore } from '../../../calls/callStore';
import { ReturnToCallBar } from './ReturnToCallBar';

/** Whoever left a call for the lock gets back to it without the PIN. */
export function CallOnLock() {
  const { status, isAnswering, peer } = useCallStore();
  if (status === 'idle' || !peer) return null;
  const isUnanswered = status === 'incoming' && !isAnswering;
  return <ReturnToCallBar isOnLock peer={peer} isUnanswered={isUnanswered} />;
}
