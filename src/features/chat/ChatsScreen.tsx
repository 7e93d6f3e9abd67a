import { useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';

import { Button } from '../../components/Button';
import { TabCanopy, TabSheet, useCanopy } from '../../components/Canopy';
import { EmptyChatPane } from '../../components/EmptyChatPane';
import { OfflineBanner } from '../../components/OfflineBanner';
import { Screen } from '../../components/Screen';
import { useSplitView } from '../../components/splitView';
import { StateView } from '../../components/StateView';
import { useTranslation } from '../../i18n';

/** The chats, on a wide screen beside the one that is open. */
export function ChatsScreen() {
  const { t } = useTranslation();
  const router = useRouter();
  const canopy = useCanopy();
  const { split, listWidth } = useSplitView();
  const list = (
    <Screen topInset={!canopy}>
      <TabCanopy logo title={t('tabs', 'chats')} />
      <TabSheet>
        <OfflineBanner />
        <StateView
          icon="chatbubbles-outline"
          title={t('chats', 'emptyTitle')}
          action={
            <Button
              label={t('nav', 'newChat')}
              onPress={() => router.push('/contacts?mode=new-chat')}
            />
          }
        />
      </TabSheet>
    </Screen>
  );
  if (!split) return list;
  return (
    <View style={styles.panes}>
      <View style={{ width: listWidth }}>{list}</View>
      <EmptyChatPane />
    </View>
  );
}

const styles = StyleSheet.create({ panes: { flex: 1, flexDirection: 'row' } });
