import { StyleSheet, View } from 'react-native';

import { CanopySearch } from '../../../components/CanopySearch';
import { useCanopyTint } from '../../../components/Canopy';
import { IconButton } from '../../../components/IconButton';
import { useBackButton } from '../../../components/useBackButton';
import { useTranslation } from '../../../i18n';
import { useListViewStore } from './listView';

/** Looks through the chats' names and all messages. */
export function ChatSearch() {
  const { t } = useTranslation();
  const tint = useCanopyTint();
  const query = useListViewStore((state) => state.query);
  const search = (text: string) => useListViewStore.setState({ query: text });
  useBackButton(() => search(''), query !== '');
  return (
    <CanopySearch
      value={query}
      onChangeText={search}
      placeholder={t('chats', 'searchPlaceholder')}
      right={
        query !== '' && (
          <View style={styles.clear}>
            <IconButton
              icon="close-circle"
              label={t('chatList', 'clearSearch')}
              tint={tint}
              onPress={() => search('')}
            />
          </View>
        )
      }
    />
  );
}

// Its sign ends where the field's rounding begins.
const styles = StyleSheet.create({ clear: { marginEnd: -12 } });
