import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { FadeIn, ReduceMotion } from 'react-native-reanimated';

import { Avatar } from '../../../components/Avatar';
import { Button } from '../../../components/Button';
import { Icon } from '../../../components/Icon';
import { LiveRegion } from '../../../components/LiveRegion';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { tint } from '../../../theme/themes';
import {
  motion,
  nameStyle,
  radius,
  shadows,
  spacing,
  typography,
} from '../../../theme/tokens';
import { leftToRight } from '../../../utils/leftToRight';
import type { ProfileMatch } from '../peopleService';
import { useReachPerson } from '../useReachPerson';
import { DISC, NfcNotice } from './NfcNotice';
import { forgetTouch, useNfcStore } from './nfcStore';
import { Pulse } from './Pulse';
import { addFoundPerson } from './touches';

/** From "ready" to the person whose phone has touched this one. */
export function TouchCard() {
  const theme = useTheme();
  const touch = useNfcStore((state) => state.touch);
  return (
    <LiveRegion
      style={[styles.card, shadows.small, { backgroundColor: theme.surface }]}
    >
      {touch.phase === 'ready' && <Ready />}
      {touch.phase === 'connecting' && <Connecting name={touch.name} />}
      {touch.phase === 'found' && <Found key={touch.person.id} {...touch} />}
    </LiveRegion>
  );
}

function Ready() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <NfcNotice
      icon={
        <Icon
          name="wifi"
          size={38}
          color={theme.brand}
          style={styles.contactless}
        />
      }
      color={theme.brand}
      around={<Pulse size={DISC} color={theme.brand} />}
      title={t('nfc', 'ready')}
      text={t('nfc', 'keepNear')}
    />
  );
}

function Connecting({ name }: { name: string | null }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <>
      <View
        style={[
          StyleSheet.absoluteFill,
          { backgroundColor: tint(theme.success, 0.1) },
        ]}
      />
      <NfcNotice
        icon={<Icon name="checkmark" size={42} color={theme.success} />}
        color={theme.success}
        title={t('call', 'connecting')}
        text={
          name === null
            ? t('nfc', 'almostThere')
            : t('nfc', 'gettingProfile', { name })
        }
      />
    </>
  );
}

function Found(props: { person: ProfileMatch; isSaved: boolean }) {
  const { person, isSaved } = props;
  const theme = useTheme();
  const { t } = useTranslation();
  const [isAdding, setIsAdding] = useState(false);
  const { openingId, openChat } = useReachPerson({ inPlace: true });

  async function add() {
    setIsAdding(true);
    await addFoundPerson();
    setIsAdding(false);
  }

  return (
    <Animated.View
      entering={FadeIn.duration(motion.standard).reduceMotion(
        ReduceMotion.System,
      )}
      style={styles.found}
    >
      <View
        style={[styles.sign, { backgroundColor: tint(theme.success, 0.12) }]}
      >
        <Icon name="checkmark-circle" size={16} color={theme.success} />
        <Text style={[styles.signText, { color: theme.success }]}>
          {t('nfc', 'connected')}
        </Text>
      </View>
      <Avatar name={person.displayName} url={person.avatarUrl} size={76} />
      <View style={styles.names}>
        <Text
          numberOfLines={1}
          style={[
            nameStyle(person.displayName, 'bold', -0.2),
            { color: theme.textPrimary, fontSize: typography.sizeLg },
          ]}
        >
          {person.displayName}
        </Text>
        <Text
          numberOfLines={1}
          style={{ color: theme.textSecondary, fontSize: typography.sizeSm }}
        >
          {leftToRight(`@${person.username}`)}
        </Text>
      </View>
      <Button
        label={isSaved ? t('addPeople', 'inContacts') : t('nfc', 'addContact')}
        variant="gradient"
        size="lg"
        disabled={isSaved || openingId !== null}
        isLoading={isAdding}
        onPress={() => void add()}
        style={styles.button}
      />
      <Button
        label={t('people', 'message')}
        variant="outline"
        size="lg"
        disabled={isAdding}
        isLoading={openingId !== null}
        onPress={() => void openChat({ ...person, name: person.displayName })}
        style={styles.button}
      />
      <Pressable reach={10} onPress={forgetTouch}>
        <Text style={[styles.link, { color: theme.brand }]}>
          {t('nfc', 'tapAnother')}
        </Text>
      </Pressable>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  card: {
    width: '100%',
    maxWidth: 420,
    alignItems: 'center',
    overflow: 'hidden',
    borderRadius: radius.lg,
    padding: spacing.xl,
  },
  contactless: { transform: [{ rotate: '90deg' }] },
  found: { width: '100%', alignItems: 'center', gap: spacing.md },
  sign: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: radius.pill,
  },
  signText: { fontSize: 13, fontWeight: '700' },
  names: { maxWidth: '100%', alignItems: 'center', gap: 2 },
  button: { width: '100%' },
  link: { fontSize: 15, fontWeight: '700' },
});
