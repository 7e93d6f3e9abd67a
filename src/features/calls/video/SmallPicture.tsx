import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { DraggableVideoTile } from '../DraggableVideoTile';
import { useIsLowWindow } from '../kit/CallStage';
import { CallPicture } from './CallPicture';
import type { VideoCall } from './useVideoCall';

/** Of a phone's screen, and on large ones no more than this. */
const PART = 0.28;
const WIDEST = 120;
const SLIMNESS = 1.45;

function useTileSize() {
  const { width, height } = useWindowDimensions();
  const isLow = useIsLowWindow();
  const short = Math.round(Math.min(WIDEST, PART * Math.min(width, height)));
  const long = Math.round(short * SLIMNESS);
  // A phone that lies on its side takes such pictures, too.
  return isLow && width > height
    ? { width: long, height: short }
    : { width: short, height: long };
}

type Props = { call: VideoCall; whose: 'own' | 'peer'; onPress: () => void };

/** The picture that isn't large. */
export function SmallPicture({ call, whose, onPress }: Props) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const size = useTileSize();
  if (!call.isOwnSeen) return null;
  return (
    <DraggableVideoTile
      {...size}
      side="right"
      top={insets.top + 96}
      highest={54}
      clearance={150}
      radius={16}
      label={t('call', 'swapPictures')}
      onPress={onPress}
    >
      <CallPicture call={call} whose={whose} isSmall />
      {whose === 'peer' && call.isPeerUnseen && (
        <View style={styles.cover}>
          <Icon name="videocam-off" size={24} color="#FFFFFF" />
        </View>
      )}
      {whose === 'own' && call.isScreenSharing && (
        <View style={styles.badge}>
          <Icon name="phone-portrait-outline" size={14} color="#FFFFFF" />
        </View>
      )}
    </DraggableVideoTile>
  );
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: '#111038',
    pointerEvents: 'none',
  },
  badge: {
    position: 'absolute',
    top: 6,
    left: 6,
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.55)',
    pointerEvents: 'none',
  },
});
