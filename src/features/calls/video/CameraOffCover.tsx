import { StyleSheet, View } from 'react-native';

import { useTranslation } from '../../../i18n';
import { CallBackdrop } from '../kit/CallBackdrop';
import { CallHeroAvatar } from '../kit/CallHeroAvatar';
import { CallPill } from '../kit/CallPill';
import type { VideoCall } from './useVideoCall';

/** In place of the dark picture that a camera sends when it is off. */
export function CameraOffCover({ call: { name, peer } }: { call: VideoCall }) {
  const { t } = useTranslation();
  return (
    <View style={styles.cover}>
      <CallBackdrop variant="dark" imageUrl={peer?.avatarUrl} />
      <CallHeroAvatar
        name={name || '?'}
        url={peer?.avatarUrl}
        size={110}
        pulsing={false}
        onDark
      />
      <CallPill
        icon="videocam-off"
        text={
          name ? t('call', 'cameraOffName', { name }) : t('call', 'cameraOff')
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    pointerEvents: 'none',
  },
});
