import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { CallHeroAvatar } from '../kit/CallHeroAvatar';
import { useIsLowWindow } from '../kit/CallStage';
import type { VideoCall } from './useVideoCall';

const TOP_BAR = 56;
const DOCK = 126;

type Props = {
  call: VideoCall;
  pulsing: boolean;
  /** The small picture lies beside it, and needs the room. */
  isNarrow?: boolean;
  children: ReactNode;
};

/** Whom the call is with, where there is no picture of them. */
export function VideoStage({
  call,
  pulsing,
  isNarrow = false,
  children,
}: Props) {
  const isLow = useIsLowWindow();
  const insets = useSafeAreaInsets();
  return (
    <View
      style={[
        styles.middle,
        isLow && !isNarrow && styles.beside,
        isLow && {
          paddingTop: insets.top + TOP_BAR,
          paddingBottom: insets.bottom + DOCK,
        },
      ]}
    >
      <CallHeroAvatar
        onDark
        name={call.name || '?'}
        url={call.peer?.avatarUrl}
        size={isLow ? (isNarrow ? 64 : 84) : 110}
        pulsing={pulsing}
      />
      <View style={styles.words}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    pointerEvents: 'none',
  },
  beside: { flexDirection: 'row', gap: 8 },
  words: { flexShrink: 1, maxWidth: '100%', alignItems: 'center' },
});
