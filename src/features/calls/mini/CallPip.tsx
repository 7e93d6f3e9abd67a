import { StyleSheet, View } from 'react-native';

import { type CallPeer, useCallStore } from '../../../calls/callStore';
import { LazyRTCView } from '../../../platform/rtc';
import { VoicePipView } from '../kit/VoicePipView';
import { useCallCaption } from '../kit/useCallCaption';
import { pictureOfPeer } from './pictureOfPeer';

/** All that is seen of the application in the system's small window. */
export function CallPip({ peer }: { peer: CallPeer }) {
  const streamUrl = useCallStore(pictureOfPeer);
  return (
    <View style={styles.window}>
      {streamUrl ? (
        <LazyRTCView streamUrl={streamUrl} fit="cover" />
      ) : (
        <Voice peer={peer} />
      )}
    </View>
  );
}

const Voice = ({ peer }: { peer: CallPeer }) => (
  <VoicePipView
    name={peer.displayName}
    url={peer.avatarUrl}
    caption={useCallCaption()}
  />
);

const styles = StyleSheet.create({
  window: {
    ...StyleSheet.absoluteFill,
    zIndex: 2000,
    backgroundColor: '#0B1020',
  },
});
