import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { LiveRegion } from '../../../components/LiveRegion';
import { useTranslation } from '../../../i18n';
import { CallConnectionNotice } from '../kit/CallConnectionNotice';
import { CallPill } from '../kit/CallPill';
import type { VideoCall } from './useVideoCall';

/** What people should know, also while the buttons are hidden. */
export function VideoNotices({ call }: { call: VideoCall }) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const { name, error, isActive } = call;
  return (
    <>
      <View style={[styles.notices, { top: insets.top + 64 }]}>
        <LiveRegion>
          {error && <Text style={[styles.ground, styles.error]}>{error}</Text>}
        </LiveRegion>
        {isActive && (
          <View style={styles.ground}>
            <CallConnectionNotice onDark />
          </View>
        )}
      </View>
      <View style={[styles.notices, { bottom: insets.bottom + 128 }]}>
        <LiveRegion style={styles.ground}>
          {isActive && call.remoteMuted && (
            <CallPill
              icon="mic-off"
              text={
                name ? t('call', 'isMuted', { name }) : t('call', 'theyMuted')
              }
            />
          )}
        </LiveRegion>
        {call.isScreenSharing && (
          <View style={styles.ground}>
            <CallPill
              icon="phone-portrait-outline"
              text={t('call', 'sharingScreen')}
            />
          </View>
        )}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  notices: {
    position: 'absolute',
    start: 16,
    end: 16,
    alignItems: 'center',
    gap: 6,
    pointerEvents: 'none',
  },
  // Any picture may be behind them.
  ground: {
    maxWidth: 420,
    borderRadius: 20,
    overflow: 'hidden',
    backgroundColor: 'rgba(5,7,28,0.6)',
  },
  error: {
    paddingHorizontal: 16,
    paddingVertical: 8,
    color: '#FFFFFF',
    fontSize: 14,
    fontWeight: '600',
    textAlign: 'center',
  },
});
