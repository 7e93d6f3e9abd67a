import { StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';

import type { CallType } from '../../calls/callStore';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useReducedMotion } from '../../components/useReducedMotion';
import { useTranslation } from '../../i18n';
import { haptics } from '../../platform/haptics';
import { CALL_COLORS, onCall } from './kit/callColors';
import { HangUpIcon } from './kit/HangUpIcon';

const down = { transform: [{ translateY: 0 }] };
const up = { transform: [{ translateY: -10 }] };

/** Up in 420 ms, down in as many, and then at rest for 700. */
const bounce = {
  animationDuration: 1_540,
  animationIterationCount: 'infinite',
  animationName: {
    '0%': { ...down, animationTimingFunction: 'ease-out' },
    '27.3%': { ...up, animationTimingFunction: 'ease-in' },
    '54.5%': down,
    '100%': down,
  },
} as const;

type Props = {
  kind: 'accept' | 'decline';
  callType: CallType;
  onPress: () => void;
  testID: string;
};

/** One of the two answers to somebody who calls. */
export function IncomingCallButton({ kind, callType, onPress, testID }: Props) {
  const { t } = useTranslation();
  const reducedMotion = useReducedMotion();
  const accepts = kind === 'accept';
  return (
    <Animated.View style={accepts && !reducedMotion && bounce}>
      <Pressable
        testID={testID}
        aria-label={t('call', kind)}
        onPress={() => {
          haptics.impact('medium');
          onPress();
        }}
        reach={8}
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      >
        <View
          style={[
            styles.circle,
            {
              backgroundColor: accepts ? CALL_COLORS.green : CALL_COLORS.red,
            },
          ]}
        >
          {accepts ? (
            <Icon
              name={callType === 'video' ? 'videocam' : 'call'}
              size={32}
              color={onCall.text}
            />
          ) : (
            <HangUpIcon size={32} />
          )}
        </View>
        <Text maxFontSizeMultiplier={1.3} style={styles.label}>
          {t('call', kind)}
        </Text>
      </Pressable>
    </Animated.View>
  );
}

const SIDE = 74;

const styles = StyleSheet.create({
  button: { alignItems: 'center', gap: 8 },
  pressed: { opacity: 0.8 },
  circle: {
    width: SIDE,
    height: SIDE,
    borderRadius: SIDE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: { color: onCall.text, fontSize: 14, fontWeight: '600' },
});
