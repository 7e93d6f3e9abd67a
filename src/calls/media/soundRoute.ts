import { audioMode } from '../../platform/audioMode';
import { callDevice } from '../../platform/callDevice';

/** Where a call is heard: at the ear or aloud. Null when it is over. */
export function routeSound(call: { speakerOn: boolean } | null): void {
  const mode = { inCall: call !== null, speakerOn: call?.speakerOn ?? false };
  if (callDevice.setCallAudio(mode.inCall, mode.speakerOn)) return;
  audioMode
    .setAsync(mode)
    .catch((error: unknown) =>
      console.warn('[calls] Could not choose where to be heard:', error),
    );
}
