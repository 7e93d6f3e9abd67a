import { useRouter } from 'expo-router';
import { useFocusEffect } from 'expo-router/react-navigation';
import { LinearGradient } from 'expo-linear-gradient';
import {
  type ReactNode,
  useCallback,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Avatar } from '../../../components/Avatar';
import { byKeyboard } from '../../../components/byKeyboard';
import { Button } from '../../../components/Button';
import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { NfcIcon } from '../../../components/NfcIcon';
import { ScreenAction } from '../../../components/Screen';
import { useReducedMotion } from '../../../components/useReducedMotion';
import {
  useIsVerified,
  VerifiedBadge,
} from '../../../components/VerifiedBadge';
import { useTranslation } from '../../../i18n';
import { appState } from '../../../platform/appState';
import { nfc } from '../../../platform/nfc';
import { type OwnProfile, useAuthStore } from '../../../services/authStore';
import { showAlert } from '../../../store/dialogs';
import { mixHex, tint } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { nameStyle, spacing, typography } from '../../../theme/tokens';
import { leftToRight } from '../../../utils/leftToRight';
import { NfcNotice } from './NfcNotice';
import { forgetTouch, useNfcStore } from './nfcStore';
import { TouchCard } from './TouchCard';

/** Two people hold their phones together to add each other. */
export function NfcShareScreen() {
  const theme = useTheme();
  const { t } = useTranslation();
  const isOn = useSyncExternalStore(appState.onChange, nfc.isOn);
  useFocusEffect(
    useCallback(() => {
      forgetTouch();
      useNfcStore.setState({ isScreenActive: true });
      nfc.startListening();
      return () => useNfcStore.setState({ isScreenActive: false });
    }, []),
  );
  const help = useMemo(
    () => (
      <IconButton
        icon="information-circle"
        tint={theme.brand}
        label={t('nfc', 'howItWorks')}
        onPress={() => showAlert(t('nfc', 'howTitle'), t('nfc', 'howBody'))}
      />
    ),
    [t, theme],
  );
  return (
    <Ground>
      <ScreenAction>{help}</ScreenAction>
      {!nfc.isSupported() ? <NoNfc /> : isOn ? <Exchange /> : <NfcIsOff />}
    </Ground>
  );
}

function Ground({ children }: { children: ReactNode }) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const animated = !useReducedMotion();
  const scroll = useRef<ScrollView>(null);
  const isFound = useNfcStore(({ touch }) => touch.phase === 'found');
  const end = mixHex(theme.background, theme.brand, 0.12);
  return (
    <LinearGradient colors={[theme.background, end]} style={styles.fill}>
      <ScrollView
        ref={scroll}
        // On a small phone what can be done with the person lies further down.
        onContentSizeChange={() => {
          if (isFound) scroll.current?.scrollToEnd({ animated });
        }}
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[
          styles.content,
          { paddingBottom: insets.bottom + spacing.lg },
        ]}
      >
        {children}
      </ScrollView>
    </LinearGradient>
  );
}

function NoNfc() {
  const theme = useTheme();
  const router = useRouter();
  const { t } = useTranslation();
  return (
    <NoTouch
      icon={
        <Icon name="phone-portrait-outline" size={38} color={theme.brand} />
      }
      title={t('nfc', 'noNfc')}
      text={t('nfc', 'useQr')}
      wayOut={t('nfc', 'showQr')}
      onPress={() => router.replace('/my-qr')}
    />
  );
}

function NfcIsOff() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <NoTouch
      icon={<NfcIcon size={38} color={theme.brand} />}
      title={t('nfc', 'turnOn')}
      text={t('nfc', 'isOff')}
      wayOut={t('nfc', 'openSettings')}
      onPress={nfc.openSettings}
    />
  );
}

type NoTouchProps = {
  /** Is crossed out. */
  icon: ReactNode;
  title: string;
  text: string;
  wayOut: string;
  onPress: () => void;
};

function NoTouch({ icon, title, text, wayOut, onPress }: NoTouchProps) {
  const theme = useTheme();
  return (
    <View style={styles.middle}>
      <NfcNotice
        icon={
          <View style={styles.crossed}>
            {icon}
            <View style={[styles.stroke, { backgroundColor: theme.brand }]} />
          </View>
        }
        color={theme.brand}
        title={title}
        text={text}
      />
      <Button label={wayOut} variant="gradient" size="lg" onPress={onPress} />
    </View>
  );
}

function Exchange() {
  const theme = useTheme();
  const router = useRouter();
  const { t } = useTranslation();
  const profile = useAuthStore((state) => state.profile);
  const quiet = [styles.line, { color: theme.textSecondary }];
  return (
    <>
      <Text style={quiet}>{t('nfc', 'lead')}</Text>
      {profile && <OwnCard {...profile} />}
      <TouchCard />
      <Text style={quiet}>
        {t('nfc', 'footerStart')}
        <Text
          role="link"
          {...byKeyboard('link')}
          onPress={() => router.push('/my-qr')}
          style={[styles.link, { color: theme.brand }]}
        >
          {t('nfc', 'footerLink')}
        </Text>
        .
      </Text>
    </>
  );
}

/** As the other person will see it. */
function OwnCard({ id, displayName, username, bio, avatarUrl }: OwnProfile) {
  const theme = useTheme();
  const isVerified = useIsVerified(id);
  const [about] = (bio ?? '').trim().split(/\r?\n/);
  return (
    <View style={styles.own}>
      <View style={[styles.ring, { borderColor: tint(theme.brand, 0.2) }]}>
        <Avatar name={displayName} url={avatarUrl} size={108} />
        {isVerified && (
          <View style={styles.badge}>
            <VerifiedBadge userId={id} size={26} />
          </View>
        )}
      </View>
      <Text
        numberOfLines={1}
        style={[
          styles.name,
          nameStyle(displayName, 'extraBold', -0.4),
          { color: theme.textPrimary },
        ]}
      >
        {displayName}
      </Text>
      <Text
        numberOfLines={1}
        style={[styles.line, { color: theme.textSecondary }]}
      >
        {about || leftToRight(`@${username}`)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: {
    flexGrow: 1,
    alignItems: 'center',
    gap: spacing.lg,
    padding: spacing.lg,
  },
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xl,
  },
  crossed: { alignItems: 'center', justifyContent: 'center' },
  stroke: {
    position: 'absolute',
    width: 52,
    height: 3,
    borderRadius: 2,
    transform: [{ rotate: '-45deg' }],
  },
  own: { maxWidth: '100%', alignItems: 'center', gap: 2 },
  ring: { padding: 4, borderWidth: 4, borderRadius: 999 },
  // As wide on the left of the badge as that keeps clear on its right.
  badge: {
    position: 'absolute',
    end: 0,
    bottom: 0,
    paddingVertical: 4,
    paddingEnd: 4,
    borderRadius: 999,
    backgroundColor: '#FFFFFF',
  },
  name: { marginTop: spacing.sm, fontSize: typography.sizeXl },
  line: {
    maxWidth: 420,
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
  link: { fontWeight: '700' },
});
