import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { Button } from '../../components/Button';
import { TabCanopy, TabSheet, useCanopy } from '../../components/Canopy';
import { Card } from '../../components/Card';
import { NavigationRow } from '../../components/NavigationRow';
import { Screen } from '../../components/Screen';
import { SectionHeader } from '../../components/SectionHeader';
import { t, useTranslation } from '../../i18n';
import { askFirst, showAlert } from '../../store/dialogs';
import { useTheme } from '../../theme/ThemeProvider';
import { column, layout, spacing, typography } from '../../theme/tokens';
import { logout } from '../auth/logout';
import { AccountSwitcherSheet } from './AccountSwitcherSheet';
import { OwnProfileCard } from './OwnProfileCard';
import { useSettingsRows } from './useSettingsRows';

export function SettingsScreen() {
  const theme = useTheme();
  const { t } = useTranslation();
  const canopy = useCanopy();
  const [isSwitching, setIsSwitching] = useState(false);
  const openSwitcher = () => setIsSwitching(true);
  const sections = useSettingsRows({ openSwitcher });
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
    ...column,
    padding: layout.screenGutter,
    paddingBottom: spacing.xl,
    gap: spacing.md,
  },
  signOut: { marginTop: spacing.md },
  tagline: { textAlign: 'center' },
});
