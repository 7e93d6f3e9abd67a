import { callDevice } from '../platform/callDevice';
import { openRingtone } from '../platform/ringtone';
import type { Ringtone } from '../platform/ringtone.types';
import { takeSound } from '../services/soundTurn';

/** `incoming`: somebody calls here. `outgoing`: what a caller hears meanwhile. */
type Ring = 'incoming' | 'outgoing';

/** Where the phone itself doesn't ring. */
let tone: Ringtone | null = null;

/** Never fails. */
export async function startRinging(ring: Ring): Promise<void> {
  // Whatever plays or is being recorded ends.
  takeSound(() => undefined)();
  const phoneRings =
    ring === 'incoming'
      ? callDevice.startIncomingRing()
      : callDevice.startRingback();
  if (phoneRings || tone) return;
  let opened: Ringtone | null = null;
  try {
    opened = tone = openRingtone();
    await opened.playAsync();
  } catch (error) {
    if (tone !== opened) return; // Stopped before it began.
    tone = null;
    console.warn('[ringTone] Could not start ringing:', error);
  }
}

export function stopRinging(): void {
  callDevice.stopNativeRinging();
  const opened = tone;
  tone = null;
  try {
    opened?.close();
  } catch (error) {
    console.warn('[ringTone] Could not stop ringing:', error);
  }
}
