import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { PressableRow } from '../../../components/PressableRow';
import { useBackButton } from '../../../components/useBackButton';
import { useTranslation } from '../../../i18n';
import { authenticateForLockedChats } from '../../../services/chatLock';
import type { IconName } from '../../../theme/iconName';
import { useTheme } from '../../../theme/ThemeProvider';
import { tint } from '../../../theme/themes';
import { layout, spacing, typeStyles } from '../../../theme/tokens';
import { useListViewStore } from './listView';

async function openLockedFolder(): Promise<void> {
  if (await authenticateForLockedChats())
    useListViewStore.setState({ isFolderOpen: true });
}

/** Leads to the locked chats. */
export function LockedChatsRow({ count }: { count: number }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <Row
      icon="lock-closed"
      label={t('chatList', 'openLocked', { count })}
      onPress={() => void openLockedFolder()}
    >
      <Text
        style={[typeStyles.chatName, styles.text, { color: theme.textPrimary }]}
      >
        {t('chats', 'lockedChats')}
      </Text>
      <Text style={[typeStyles.rowSubtitle, { color: theme.textSecondary }]}>
        {count}
      </Text>
    </Row>
  );
}

/** Stands above the locked chats and leads back. */
export function BackToAllRow() {
  const theme = useTheme();
  const { t } = useTranslation();
  const close = () => useListViewStore.setState({ isFolderOpen: false });
  useBackButton(close);
  return (
    <View style={styles.first}>
      <Row icon="arrow-back" onPress={close}>
        <View style={styles.text}>
          <Text style={[typeStyles.chatName, { color: theme.textPrimary }]}>
            {t('chats', 'lockedChats')}
          </Text>
          <Text
            style={[typeStyles.rowSubtitle, { color: theme.textSecondary }]}
          >
            {t('chatList', 'backToAll')}
          </Text>
        </View>
      </Row>
    </View>
  );
}

type Props = {
  icon: IconName;
  label?: string;
  onPress: () => void;
  children: ReactNode;
};

function Row({ icon, label, onPress, children }: Props) {
  const theme = useTheme();
  return (
    <PressableRow aria-label={label} onPress={onPress} style={styles.row}>
      <View style={styles.icons}>
        <View
          style={[styles.tile, { backgroundColor: tint(theme.brand, 0.12) }]}
        >
          <Icon name={icon} size={19} color={theme.brand} />
        </View>
      </View>
      {children}
    </PressableRow>
  );
}

/** As wide as the pictures of the chats below. */
const PICTURES = 52;

const styles = StyleSheet.create({
  // Clear of the sheet's round corners.
  first: { paddingTop: spacing.sm },
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: layout.screenGutter,
    paddingVertical: spacing.sm,
  },
  icons: { width: PICTURES, alignItems: 'center' },
  tile: {
    width: 38,
    height: 38,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: { flex: 1 },
});
