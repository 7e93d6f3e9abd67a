import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { useBackButton } from '../../../components/useBackButton';
import { useTranslation } from '../../../i18n';
import { authenticateForLockedChats } from '../../../services/chatLock';
import type { IconName } from '../../../theme/iconName';
import { useTheme } from '../../../theme/ThemeProvider';
import { tint } from '../../../theme/themes';
import { spacing, typeStyles } from '../../../theme/tokens';
import { useListViewStore } from './listView';
import { RowAboveChats } from './RowAboveChats';

async function openLockedFolder(): Promise<void> {
  if (await authenticateForLockedChats())
    useListViewStore.setState({ isFolderOpen: true });
}

/** Leads to the locked chats. */
export function LockedChatsRow({ count }: { count: number }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <RowAboveChats
      mark={<Tile icon="lock-closed" />}
      title={t('chats', 'lockedChats')}
      end={
        <Text style={[typeStyles.rowSubtitle, { color: theme.textSecondary }]}>
          {count}
        </Text>
      }
      label={t('chatList', 'openLocked', { count })}
      onPress={() => void openLockedFolder()}
    />
  );
}

/** Stands above the locked chats and leads back. */
export function BackToAllRow() {
  const { t } = useTranslation();
  const close = () => useListViewStore.setState({ isFolderOpen: false });
  useBackButton(close);
  return (
    <View style={styles.first}>
      <RowAboveChats
        mark={<Tile icon="arrow-back" />}
        title={t('chats', 'lockedChats')}
        subtitle={t('chatList', 'backToAll')}
        onPress={close}
      />
    </View>
  );
}

function Tile({ icon }: { icon: IconName }) {
  const theme = useTheme();
  return (
    <View style={[styles.tile, { backgroundColor: tint(theme.brand, 0.12) }]}>
      <Icon name={icon} size={19} color={theme.brand} />
    </View>
  );
}

const styles = StyleSheet.create({
  // Clear of the sheet's round corners.
  first: { paddingTop: spacing.sm },
  tile: {
    width: 38,
    height: 38,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
