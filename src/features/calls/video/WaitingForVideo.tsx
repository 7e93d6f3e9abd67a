import { StyleSheet, Text, View } from 'react-native';

import { useTranslation } from '../../../i18n';
import { nameStyle } from '../../../theme/tokens';
import { CallBackdrop } from '../kit/CallBackdrop';
import { onCall } from '../kit/callColors';
import { CallPicture } from './CallPicture';
import type { VideoCall } from './useVideoCall';
import { VideoStage } from './VideoStage';
import { VideoStatus } from './VideoStatus';

/** Until the other one is seen: whom the call is with, over the own picture. */
export function WaitingForVideo({ call }: { call: VideoCall }) {
  const { t } = useTranslation();
  const { ended, isActive } = call;
  const title = call.name || t('call', 'videoCall');
  return (
    <View style={StyleSheet.absoluteFill}>
      <CallBackdrop variant="blue" />
      {call.isCameraOn && !isActive && !ended && call.localStreamUrl && (
        <>
          <CallPicture call={call} whose="own" />
          <View style={[StyleSheet.absoluteFill, styles.tint]} />
        </>
      )}
      <VideoStage call={call} pulsing={!isActive && !ended}>
        <Text
          numberOfLines={1}
          style={[styles.name, nameStyle(title, 'bold', 0)]}
        >
          {title}
        </Text>
        <VideoStatus
          waitsForPicture
          endedDurationMs={call.endedDurationMs}
          style={styles.status}
        />
      </VideoStage>
    </View>
  );
}

const styles = StyleSheet.create({
  tint: { backgroundColor: 'rgba(6,40,120,0.45)', pointerEvents: 'none' },
  name: { color: onCall.text, fontSize: 24, textAlign: 'center' },
  status: { marginTop: 4, color: onCall.textMuted, fontSize: 16 },
});
