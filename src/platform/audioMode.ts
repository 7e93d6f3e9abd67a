import { setAudioModeAsync } from 'expo-audio';

import type { AudioModeDoor } from './audioMode.types';

export const audioMode: AudioModeDoor = {
  setAsync: ({ inCall, speakerOn }) =>
    setAudioModeAsync({
      allowsRecording: inCall,
      playsInSilentMode: true,
      shouldRouteThroughEarpiece: inCall && !speakerOn,
      shouldPlayInBackground: inCall,
    }),
};
