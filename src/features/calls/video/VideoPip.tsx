import { StatusBar } from 'expo-status-bar';
import { StyleSheet, View } from 'react-native';

import { CallBackdrop } from '../kit/CallBackdrop';
import { CallPicture } from './CallPicture';
import type { VideoCall } from './useVideoCall';

/** What is left of the screen in the system's small window: the two pictures. */
export function VideoPip({ call }: { call: VideoCall }) {
  const isPeerSeen = call.remoteStreamUrl && !call.isPeerUnseen;
  return (
    <View style={styles.window}>
      <StatusBar hidden />
      {isPeerSeen ? (
        <CallPicture call={call} whose="peer" />
      ) : (
        <CallBackdrop variant="dark" imageUrl={call.peer?.avatarUrl} />
      )}
      {call.localStreamUrl && call.isCameraOn && (
        <View style={styles.own}>
          <CallPicture call={call} whose="own" isSmall />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  window: { flex: 1, backgroundColor: '#0B1020' },
  own: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: 46,
    height: 62,
    overflow: 'hidden',
    borderRadius: 6,
    borderWidth: 1,
    borderColor: 'rgba(255,255,255,0.7)',
  },
});
