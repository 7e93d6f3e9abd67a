import { useFocusEffect } from 'expo-router/react-navigation';
import { StatusBar } from 'expo-status-bar';
import { useCallback, useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { dismissRoomInvite } from '../../../calls/rooms/roomInvitations';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { titleOf } from '../../../calls/rooms/roomTitle';
import { Wordmark } from '../../../components/brand/Wordmark';
import { Icon } from '../../../components/Icon';
import { useNavigationBarOverride } from '../../../components/navigationBar';
import { useTranslation } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { typography } from '../../../theme/tokens';
import { leaveCallScreen, useRegisterCallScreen } from '../callScreens';
import { IncomingCallAnswers } from '../IncomingCallAnswers';
import { CallBackdrop } from '../kit/CallBackdrop';
import { onCall } from '../kit/callColors';
import { CallHeading } from '../kit/CallHeading';
import { CallStage } from '../kit/CallStage';
import { CallWaveform } from '../kit/CallWaveform';
import { useAsItWas } from '../kit/useAsItWas';
import { useSayingWhoCalls } from '../kit/useSayingWhoCalls';
import { enterRoom } from './openRoom';

/** By then the call's own screen has taken its place, if that is what ended it. */
const LEAVES_AFTER_MS = 300;

/** Somebody has started a group call: who it is, and what to answer. */
export function RoomInviteScreen() {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const present = useRoomStore((room) => room.invite);
  const hasEnded = present === null;
  const invite = useAsItWas(present, hasEnded);
  const who = invite
    ? t(
        'roomInvite',
        invite.callType === 'video' ? 'startedVideo' : 'startedVoice',
        { name: invite.fromName },
      )
    : '';
  useSayingWhoCalls(who);

  useRegisterCallScreen('/room-invite');
  useNavigationBarOverride(false);
  useEffect(() => haptics.notice('success'), []);
  useFocusEffect(
    useCallback(() => {
      if (!hasEnded) return;
      const timer = setTimeout(leaveCallScreen, LEAVES_AFTER_MS);
      return () => clearTimeout(timer);
    }, [hasEnded]),
  );

  if (!invite) return null;
  const { roomId, callType } = invite;
  return (
    <View style={[styles.screen, { paddingTop: insets.top + 18 }]}>
      <StatusBar style="light" />
      <CallBackdrop variant="blue" />
      <View role="img" aria-label={t('login', 'appName')} style={styles.brand}>
        <Wordmark onDark height={22} />
      </View>
      <CallStage
        heroSize={132}
        heading={
          <CallHeading name={titleOf(invite)}>
            <Text
              numberOfLines={3}
              maxFontSizeMultiplier={1.5}
              style={styles.from}
            >
              {who}
            </Text>
          </CallHeading>
        }
        hero={(size) => (
          <View
            style={[
              styles.badge,
              { width: size, height: size, borderRadius: size / 2 },
            ]}
          >
            <Icon
              name="people"
              size={Math.round(size / 2)}
              color={onCall.text}
            />
          </View>
        )}
        ornament={
          <View style={styles.waves}>
            <CallWaveform active={!hasEnded} height={22} color={onCall.text} />
          </View>
        }
      />
      <IncomingCallAnswers
        testID="room-invite"
        callType={callType}
        hasEnded={hasEnded}
        onDecline={dismissRoomInvite}
        onAccept={() => enterRoom(roomId, { replace: true })}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  brand: { alignItems: 'center', paddingBottom: 28 },
  from: {
    color: onCall.textMuted,
    fontSize: typography.sizeMd,
    fontWeight: '500',
    textAlign: 'center',
  },
  badge: {
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: onCall.glass,
  },
  waves: { marginTop: 24 },
});
