import { StyleSheet, View } from 'react-native';

import { useTranslation } from '../../../i18n';
import { CallBackdrop } from '../kit/CallBackdrop';
import { CallPill } from '../kit/CallPill';
import type { VideoCall } from './useVideoCall';
import { VideoStage } from './VideoStage';

/** In place of the dark picture that a camera sends when it is off. */
export function CameraOffCover({ call }: { call: VideoCall }) {
  const { t } = useTranslation();
  const { name, peer } = call;
  return (
    <View style={styles.cover}>
      <CallBackdrop variant="dark" imageUrl={peer?.avatarUrl} />
      <VideoStage isNarrow call={call} pulsing={false}>
        <CallPill
          icon="videocam-off"
          text={
            name ? t('call', 'cameraOffName', { name }) : t('call', 'cameraOff')
          }
        />
      </VideoStage>
    </View>
  );
}

const styles = StyleSheet.create({
  cover: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
});
