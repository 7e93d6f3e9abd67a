/*
 * Shows a card at the top of the screen with the person whose phone touched this one, and offers
 * to add or view them. useArrival drives it: the card slides in, stays for a while, and fades out
 * once `leave` is called by the timer or by a button. Only when the fade has finished is the touch
 * forgotten in the store, so the banner has to stay mounted until then.
 */
import { useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';

import { Avatar } from '../../../components/Avatar';
import { Button } from '../../../components/Button';
import { NfcIcon } from '../../../components/NfcIcon';
import { useReducedMotion } from '../../../components/useReducedMotion';
import { useTranslation } from '../../../i18n';
import { tint } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import {
  layout,
  radius,
  shadows,
  spacing,
  typeStyles,
} from '../../../theme/tokens';
import type { ProfileMatch } from '../peopleService';
import { forgetTouch } from './nfcStore';
import { addFoundPerson } from './touches';

const SHOWN_MS = 20_000;
const ARRIVE_MS = 260;
const LEAVE_MS = 200;
/**
 * How far above its place the card starts, in layout units.
 */
const SLIDE = 40;

/**
 * `isSaved` decides the words under the name and what both buttons say and do.
 */
type Props = { person: ProfileMatch; isSaved: boolean };

/** Slides in from the top; `leave` fades it out and forgets the touch. */
function useArrival() {
  const reducedMotion = useReducedMotion();
  const shown = useSharedValue(0);
  const [isLeaving, setIsLeaving] = useState(false);
  // Leaving can't be undone, and a second call changes nothing. The stable function keeps the
  // timer below from starting anew with each render.
  const leave = useCallback(() => setIsLeaving(true), []);

  useEffect(() => {
    // The time runs from the first appearance and includes the slide.
    const timer = setTimeout(leave, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [leave]);
  useEffect(() => {
    const duration = isLeaving ? LEAVE_MS : ARRIVE_MS;
    const easing = isLeaving
      ? Easing.in(Easing.cubic)
      : Easing.out(Easing.cubic);
    // With reduced motion the duration is 0, but the animation still runs, because its callback is
    // what forgets the touch.
    shown.set(
      withTiming(
        isLeaving ? 0 : 1,
        { duration: reducedMotion ? 0 : duration, easing },
        (finished) => {
          // The callback runs on the UI thread, so forgetTouch has to be sent to the JavaScript
          // one. `finished` is false when another animation took over, as when somebody leaves
          // during the arrival.
          if (finished && isLeaving) scheduleOnRN(forgetTouch);
        },
      ),
    );
  }, [isLeaving, reducedMotion, shown]);

  // On arrival the offset follows `shown`: -40 at 0, -20 at 0.5 and 0 at 1. On leaving it stays 0,
  // so the card fades where it stands.
  const arriving = useAnimatedStyle(() => ({
    opacity: shown.get(),
    transform: [{ translateY: isLeaving ? 0 : SLIDE * (shown.get() - 1) }],
  }));
  return { arriving, isLeaving, leave };
}

/** Somebody's phone has touched this one: who they are, over whatever is open. */
export function NfcBanner({ person, isSaved }: Props) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const { t } = useTranslation();
  // While `isLeaving` holds, the card takes no touches, so no second choice can be made during the
  // fade.
  const { arriving, isLeaving, leave } = useArrival();

  return (
    <View style={[styles.place, { top: insets.top + spacing.sm }]}>
      <Animated.View
        style={[
          styles.card,
          shadows.large,
          {
            borderColor: theme.border,
            backgroundColor: theme.surface,
            pointerEvents: isLeaving ? 'none' : 'auto',
          },
          arriving,
        ]}
      >
        <View style={styles.person}>
          <Avatar name={person.displayName} url={person.avatarUrl} size={44} />
          <View style={styles.texts}>
            <Text
              numberOfLines={1}
              style={[
                typeStyles.chatName,
                styles.text,
                { color: theme.textPrimary },
              ]}
            >
              {person.displayName}
            </Text>
            <Text
              numberOfLines={1}
              style={[
                typeStyles.rowSubtitle,
                styles.text,
                { color: theme.textSecondary },
              ]}
            >
              {t('nfc', isSaved ? 'alreadyIn' : 'wantsToConnect')}
            </Text>
          </View>
          <View
            style={[styles.sign, { backgroundColor: tint(theme.brand, 0.1) }]}
          >
            <NfcIcon size={14} color={theme.brand} />
            <Text style={[styles.signText, { color: theme.brand }]}>NFC</Text>
          </View>
        </View>
        <Choice person={person} isSaved={isSaved} onDone={leave} />
      </Animated.View>
    </View>
  );
}

/**
 * Somebody new can be rejected or added; for somebody saved already, the same two places close the
 * banner or open the profile.
 */
function Choice({ person, isSaved, onDone }: Props & { onDone: () => void }) {
  const theme = useTheme();
  const router = useRouter();
  const { t } = useTranslation();
  const [isAdding, setIsAdding] = useState(false);

  async function add() {
    setIsAdding(true);
    const isAdded = await addFoundPerson();
    setIsAdding(false);
    // If the person wasn't added, the banner stays and the button can be pressed again, as long as
    // the timer allows.
    if (isAdded) onDone();
  }
  function view() {
    // Starts the fade first, so that the banner doesn't stay over the screen that opens.
    onDone();
    router.push({ pathname: '/add-contact', params: { u: person.username } });
  }

  return (
    <View style={styles.choice}>
      <Button
        label={isSaved ? t('callSheet', 'close') : t('addPeople', 'reject')}
        variant="ghost"
        size="sm"
        onPress={onDone}
        style={[styles.away, { backgroundColor: theme.surfaceRaised }]}
      />
      <Button
        label={t('nfc', isSaved ? 'viewProfile' : 'addContact')}
        size="sm"
        isLoading={isAdding}
        onPress={isSaved ? view : () => void add()}
        style={styles.on}
      />
    </View>
  );
}

/**
 * `box-none` on the outer view lets touches beside the card through to the screen underneath.
 */
const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    start: 12,
    end: 12,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: layout.sheetMaxWidth,
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
  },
  person: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  texts: { flex: 1, gap: 1 },
  text: { alignSelf: 'flex-start' },
  sign: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 9,
    paddingVertical: 4,
    borderRadius: radius.pill,
  },
  signText: { fontSize: 11, fontWeight: '800' },
  choice: { flexDirection: 'row', gap: spacing.sm },
  away: { flex: 1, borderRadius: radius.pill },
  // As wide as the other one, or as its words need.
  on: { minWidth: '49%' },
});
