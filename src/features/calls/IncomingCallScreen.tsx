import { StatusBar } from 'expo-status-bar';
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { Icon } from '../../components/Icon';
import { LiveRegion } from '../../components/LiveRegion';
import { useNavigationBarOverride } from '../../components/navigationBar';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import { haptics } from '../../platform/haptics';
import { typography } from '../../theme/tokens';
import { useGivingWay, useRegisterCallScreen } from './callScreens';
import { declineWithMessage } from './declineWithMessage';
import { IncomingCallAnswers } from './IncomingCallAnswers';
import { CallImmersiveBackdrop } from './kit/CallBackdrop';
import { onCall } from './kit/callColors';
import { CallHeading } from './kit/CallHeading';
import { CallHeroAvatar } from './kit/CallHeroAvatar';
import { CallStage } from './kit/CallStage';
import { useCallScreenExit } from './kit/useCallScreenExit';
import { usePeerName } from './kit/usePeerName';
import { useSayingWhoCalls } from './kit/useSayingWhoCalls';
import { useShownCall } from './kit/useShownCall';

/** Somebody calls: who it is, and what to answer. */
export function IncomingCallScreen() {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const status = useCallStore((call) => call.status);
  const { peer, callType, callId, isPrivate } = useShownCall((call) => ({
    peer: call.peer,
    callType: call.callType,
    callId: call.callId,
    isPrivate: call.isProvedPrivate,
  }));
  const name = usePeerName(peer) || t('call', 'incomingCall');
  const { ended } = useCallScreenExit(status);
  const kind = t('call', callType === 'video' ? 'videoCall' : 'voiceCall');
  useSayingWhoCalls(`${kind}, ${name}`);

  useRegisterCallScreen(peer && `/call/incoming/${peer.conversationId}`);
  useNavigationBarOverride(false);
  useEffect(() => haptics.notice('success'), []);
  // Also when it was answered elsewhere, as in a notification.
  useGivingWay(status === 'active');

  const message = (
    <Pressable
      aria-label={t('call', 'declineWithMessage')}
      onPress={() => peer && declineWithMessage({ callId, ...peer })}
      reach={8}
      style={({ pressed }) => [styles.message, pressed && styles.pressed]}
    >
      <Icon name="chatbubble-ellipses" size={18} color={onCall.text} />
      <Text maxFontSizeMultiplier={1.3} style={styles.messageText}>
        {t('call', 'message')}
      </Text>
    </Pressable>
  );

  return (
    <View style={[styles.screen, { paddingTop: insets.top + 28 }]}>
      <StatusBar style="light" />
      <CallImmersiveBackdrop imageUrl={peer?.avatarUrl} />
      <CallStage
        heroSize={164}
        heading={
          <View style={styles.heading}>
            <View style={styles.kind}>
              {isPrivate && (
                <Icon
                  name="lock-closed"
                  size={13}
                  color={onCall.textMuted}
                  style={styles.lock}
                />
              )}
              <Text maxFontSizeMultiplier={1.5} style={styles.kindText}>
                {kind}
              </Text>
            </View>
            <CallHeading name={name}>
              <LiveRegion>
                <Text style={styles.status}>
                  {t('call', ended ? 'callEnded' : 'ringing')}
                </Text>
              </LiveRegion>
            </CallHeading>
          </View>
        }
        hero={(size) => (
          <CallHeroAvatar
            onDark
            name={name}
            url={peer?.avatarUrl}
            size={size}
            pulsing={status === 'incoming'}
          />
        )}
      />
      <IncomingCallAnswers
        testID="incoming-call"
        callType={callType}
        hasEnded={ended}
        onDecline={() => CallManager.declineCall(callId ?? undefined)}
        onAccept={() => CallManager.acceptCall(callId ?? undefined)}
      >
        {message}
      </IncomingCallAnswers>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#030A24' },
  heading: { gap: 6 },
  kind: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
  },
  // It comes a little later, and moves nothing.
  lock: { position: 'absolute', end: '100%', marginEnd: 6 },
  kindText: {
    color: onCall.textMuted,
    fontSize: typography.sizeSm,
    fontWeight: '600',
  },
  status: {
    color: onCall.textMuted,
    fontSize: typography.sizeMd,
    fontWeight: '500',
  },
  message: {
    minHeight: 42,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 18,
    borderRadius: 21,
    backgroundColor: onCall.glass,
  },
  pressed: { opacity: 0.7 },
  messageText: { color: onCall.text, fontSize: 15, fontWeight: '600' },
});
