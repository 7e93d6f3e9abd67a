import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { Button } from '../../components/Button';
import { TabCanopy, TabSheet, useCanopy } from '../../components/Canopy';
import { Card } from '../../components/Card';
import { NavigationRow } from '../../components/NavigationRow';
import { Screen } from '../../components/Screen';
import { SectionHeader } from '../../components/SectionHeader';
import { t, useTranslation } from '../../i18n';
import { useAccountSlotsStore } from '../../services/accountSlots';
import { askFirst, showAlert } from '../../store/dialogs';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../theme/tokens';
import { logout } from '../auth/logout';
import { AccountSwitcherSheet } from './AccountSwitcherSheet';
import { shareInvite } from './invite';
import { OwnProfileCard } from './OwnProfileCard';

type Row = {
  label: string;
  description: string;
  icon: IconName;
  color: string;
  onPress: () => void;
};
type Section = { title: string; rows: Row[] };

export function SettingsScreen() {
  const theme = useTheme();
  const { t } = useTranslation();
  const canopy = useCanopy();
  const [isSwitching, setIsSwitching] = useState(false);
  const openSwitcher = () => setIsSwitching(true);
  const sections = useSections(openSwitcher);
  const { isSigningOut, confirmSignOut } = useSignOut();

  const list = useRef<ScrollView>(null);
  useFocusEffect(
    useCallback(
      () => () => list.current?.scrollTo({ y: 0, animated: false }),
      [],
    ),
  );

  const card = <OwnProfileCard onSwitchAccount={openSwitcher} />;
  return (
    <Screen topInset={!canopy}>
      <TabCanopy title={t('settings', 'title')}>{canopy && card}</TabCanopy>
      <TabSheet>
        <ScrollView
          ref={list}
          showsVerticalScrollIndicator={false}
          contentContainerStyle={styles.content}
        >
          {!canopy && card}
          {sections.map(({ title, rows }) => (
            <View key={title}>
              <SectionHeader title={title} />
              <Card>
                {rows.map((row, index) => (
                  <NavigationRow
                    key={row.label}
                    {...row}
                    divider={index < rows.length - 1}
                  />
                ))}
              </Card>
            </View>
          ))}
          <Button
            testID="settings-sign-out"
            label={t('settings', 'signOut')}
            variant="outline"
            isLoading={isSigningOut}
            onPress={confirmSignOut}
            style={styles.signOut}
          />
          <Text
            style={[
              styles.tagline,
              { color: theme.textTertiary, fontSize: typography.sizeXs },
            ]}
          >
            {t('settings', 'tagline')}
          </Text>
        </ScrollView>
      </TabSheet>
      <AccountSwitcherSheet
        visible={isSwitching}
        onClose={() => setIsSwitching(false)}
      />
    </Screen>
  );
}

function useSections(openSwitcher: () => void): Section[] {
  const { t } = useTranslation();
  const router = useRouter();
  const accounts = useAccountSlotsStore((state) => state.accounts.length);
  return [
    {
      title: t('settings', 'sectionIdentity'),
      rows: [
        {
          label: t('settings', 'account'),
          description: t('settings', 'accountHint'),
          icon: 'person',
          color: '#5B5BD6',
          onPress: () => router.push('/settings/account'),
        },
        {
          label: t('settings', 'accounts'),
          description:
            accounts > 1
              ? t('settings', 'accountsOnPhone', { count: accounts })
              : t('settings', 'accountsHint'),
          icon: 'people',
          color: '#0A7EA4',
          onPress: openSwitcher,
        },
      ],
    },
    {
      title: t('settings', 'sectionPreferences'),
      rows: [
        {
          label: t('settings', 'appearance'),
          description: t('settings', 'appearanceHint'),
          icon: 'color-palette',
          color: '#D946A6',
          onPress: () => router.push('/settings/appearance'),
        },
        {
          label: t('language', 'label'),
          description: t('settings', 'languageHint'),
          icon: 'language',
          color: '#0F9D7A',
          onPress: () => router.push('/settings/language'),
        },
      ],
    },
    {
      title: t('settings', 'sectionSystem'),
      rows: [
        {
          label: t('settings', 'invite'),
          description: t('settings', 'inviteHint'),
          icon: 'heart',
          color: '#E4572E',
          onPress: () => void shareInvite(),
        },
      ],
    },
  ];
}

function useSignOut() {
  const [isSigningOut, setIsSigningOut] = useState(false);

  async function signOut(): Promise<void> {
    setIsSigningOut(true);
    try {
      await logout();
    } catch (error) {
      console.warn('[settings] Not signed out:', error);
      setIsSigningOut(false);
      showAlert(t('settings', 'signOut'), t('settings', 'signOutFailed'));
    }
  }

  const confirmSignOut = () =>
    askFirst({
      title: t('settings', 'signOutConfirmTitle'),
      body: t('settings', 'signOutConfirmBody'),
      yes: t('settings', 'signOut'),
      onYes: () => void signOut(),
    });

  return { isSigningOut, confirmSignOut };
}

const styles = StyleSheet.create({
  content: {
    width: '100%',
    maxWidth: layout.contentMaxWidth,
    alignSelf: 'center',
    padding: layout.screenGutter,
    paddingBottom: spacing.xl,
    gap: spacing.md,
  },
  signOut: { marginTop: spacing.md },
  tagline: { textAlign: 'center' },
});
