import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import {
  type CallPeer,
  isUnanswered,
  useCallStore,
} from '../../../calls/callStore';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { palette, shadows, typography } from '../../../theme/tokens';
import { openCallScreen } from '../callScreens';
import { useCallCaption } from '../kit/useCallCaption';

type Props = {
  peer: CallPeer;
  /** Above the mark that stands there. */
  isOnLock?: boolean;
};

export function ReturnToCallBar({ peer, isOnLock }: Props) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const isCalling = useCallStore(isUnanswered);
  const name = peer.displayName;
  return (
    <View style={[styles.place, { top: insets.top + (isOnLock ? 2 : 70) }]}>
      <Pressable
        aria-label={t('call', isCalling ? 'isCallingTap' : 'returnToCallWith', {
          name,
        })}
        onPress={() => openCallScreen()}
        style={({ pressed }) => [
          shadows.large,
          styles.bar,
          pressed && styles.pressed,
        ]}
      >
        <Icon
          name={isCalling ? 'call' : 'call-outline'}
          size={18}
          color="#FFFFFF"
        />
        <Text numberOfLines={1} style={styles.name}>
          {isCalling ? t('call', 'isCalling', { name }) : name}
        </Text>
        {!isCalling && <Caption />}
      </Pressable>
    </View>
  );
}

const Caption = () => <Text style={styles.caption}>{useCallCaption()}</Text>;

const styles = StyleSheet.create({
  place: { position: 'absolute', end: 14, zIndex: 1000 },
  bar: {
    height: 44,
    maxWidth: 240,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    borderRadius: 22,
    backgroundColor: palette.brand600,
  },
  pressed: { backgroundColor: palette.brand700 },
  name: {
    flexShrink: 1,
    color: '#FFFFFF',
    fontSize: typography.sizeSm,
    fontWeight: typography.weightBold,
  },
  caption: {
    color: 'rgba(255,255,255,0.85)',
    fontSize: typography.sizeXs,
    fontVariant: ['tabular-nums'],
  },
});
