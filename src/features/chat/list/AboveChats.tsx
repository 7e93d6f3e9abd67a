/*
 * Draws what stands over the first chat, in one of two shapes chosen by isFolderOpen. Normally
 * that is the search field, the filters, the assistant and the locked chats; in an open folder
 * just the way back remains, under the same two banners. A search that isn't blank also takes away
 * the assistant and the locked chats.
 */
import { memo, type Ref } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';

import { SheetTop } from '../../../components/Canopy';
import { OfflineBanner } from '../../../components/OfflineBanner';
import { useChatLockStore } from '../../../services/chatLock';
import { column, layout, radius, spacing } from '../../../theme/tokens';
import { MediaRestoreBanner } from '../../backup/MediaRestoreBanner';
import { AssistantRow } from './AssistantRow';
import { ChatListSearch } from './ChatListSearch';
import { useChatListStore } from './chatListStore';
import { FilterChips } from './FilterChips';
import { useListViewStore } from './listView';
import { BackToAllRow, LockedChatsRow } from './LockedChatsRow';

/** Scrolls away with the chats: on a small phone they need the room. */
export const AboveChats = memo(function AboveChats({
  searchRef,
}: {
  /**
   * Holds no field while a folder is open, since the search isn't drawn then.
   */
  searchRef: Ref<TextInput>;
}) {
  const isFolderOpen = useListViewStore((state) => state.isFolderOpen);
  return (
    <>
      {!isFolderOpen && (
        <View style={column}>
          <ChatListSearch ref={searchRef} />
        </View>
      )}
      <SheetTop>
        <OfflineBanner style={styles.banner} />
        <MediaRestoreBanner style={styles.banner} />
        {isFolderOpen ? <BackToAllRow /> : <FilterChips />}
        {!isFolderOpen && <Assistant />}
        {!isFolderOpen && <LockedChats />}
      </SheetTop>
    </>
  );
});

/**
 * Gives a boolean, so typing redraws its users only when the query turns from blank to not blank
 * or back.
 */
const useIsSearching = () =>
  useListViewStore(({ query }) => query.trim() !== '');

const Assistant = () => !useIsSearching() && <AssistantRow />;

function LockedChats() {
  const locked = useChatLockStore((state) => state.locked);
  // Counts locked chats that are in the list: with a, b and c locked and a, b and d listed it
  // gives 2.
  const count = useChatListStore(
    ({ chats }) => chats.filter(({ id }) => locked.has(id)).length,
  );
  const isSearching = useIsSearching();
  return count > 0 && !isSearching ? <LockedChatsRow count={count} /> : null;
}

const styles = StyleSheet.create({
  // Clear of the round corners, which would cut it.
  banner: {
    marginHorizontal: layout.screenGutter,
    marginTop: spacing.md,
    borderRadius: radius.md,
  },
});
