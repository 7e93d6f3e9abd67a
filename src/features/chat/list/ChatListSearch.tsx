/*
 * Puts the search field and its shortcut on one shared query in useListViewStore. The field writes
 * each keystroke there, and the list's other parts read it from there. Once the field has scrolled
 * away during a search, useIsSearchedFromAfar turns true, and BackToSearch shows the query and
 * focuses the field again through its ref.
 */
import type { Ref, RefObject } from 'react';
import { StyleSheet, Text, type TextInput, View } from 'react-native';

import { useCanopyTint } from '../../../components/Canopy';
import { CanopyButton } from '../../../components/CanopyButton';
import { CanopySearch } from '../../../components/CanopySearch';
import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { useBackButton } from '../../../components/useBackButton';
import { useTranslation } from '../../../i18n';
import { useListViewStore } from './listView';
import { useIsSearchAway } from './useListPlace';

/** Looks through the chats' names and all messages. */
export function ChatListSearch({ ref }: { ref: Ref<TextInput> }) {
  const { t } = useTranslation();
  const tint = useCanopyTint();
  const query = useListViewStore((state) => state.query);
  const search = (text: string) => useListViewStore.setState({ query: text });
  // Compared untrimmed, unlike the search itself: a query of two spaces finds nothing to search
  // for, yet it is still text in the field that can be cleared.
  useBackButton(() => search(''), query !== '');
  return (
    <CanopySearch
      ref={ref}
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

/** What was found has pushed the field out of sight. */
export function useIsSearchedFromAfar(): boolean {
  const isSearching = useListViewStore(({ query }) => query.trim() !== '');
  // Read on its own line because a hook behind && would be skipped whenever no search runs, which
  // React doesn't allow.
  const isAway = useIsSearchAway();
  return isSearching && isAway;
}

/** Leads back to the field. */
export function BackToSearch({
  field,
}: {
  /**
   * May be null while the field isn't mounted; a press then does nothing.
   */
  field: RefObject<TextInput | null>;
}) {
  const { t } = useTranslation();
  const color = useCanopyTint();
  // Trimmed inside the selector, so a space typed at the end doesn't redraw the button.
  const query = useListViewStore((state) => state.query.trim());
  return (
    <View style={styles.back}>
      <CanopyButton
        label={t('chats', 'searchPlaceholder')}
        onPress={() => field.current?.focus()}
      >
        <Icon name="search-outline" size={19} color={color} />
        <Text numberOfLines={1} style={[styles.query, { color }]}>
          {query}
        </Text>
      </CanopyButton>
    </View>
  );
}

const styles = StyleSheet.create({
  // Its sign ends where the field's rounding begins.
  clear: { marginEnd: -12 },
  back: { maxWidth: '55%' },
  query: { flexShrink: 1, fontSize: 15 },
});
