import { memo, type Ref } from 'react';
import type { TextInput } from 'react-native';

import { SheetTop } from '../../../components/Canopy';
import { OfflineBanner } from '../../../components/OfflineBanner';
import { useChatLockStore } from '../../../services/chatLock';
import { ChatListSearch } from './ChatListSearch';
import { useChatListStore } from './chatListStore';
import { FilterChips } from './FilterChips';
import { useListViewStore } from './listView';
import { BackToAllRow, LockedChatsRow } from './LockedChatsRow';

/** Scrolls away with the chats: on a small phone they need the room. */
export const AboveChats = memo(function AboveChats({
  searchRef,
}: {
  searchRef: Ref<TextInput>;
}) {
  const isFolderOpen = useListViewStore((state) => state.isFolderOpen);
  return (
    <>
      {!isFolderOpen && <ChatListSearch ref={searchRef} />}
      <SheetTop>
        <OfflineBanner />
        {isFolderOpen ? <BackToAllRow /> : <FilterChips />}
        {!isFolderOpen && <LockedChats />}
      </SheetTop>
    </>
  );
});

function LockedChats() {
  const locked = useChatLockStore((state) => state.locked);
  const count = useChatListStore(
    ({ chats }) => chats.filter(({ id }) => locked.has(id)).length,
  );
  const isSearching = useListViewStore(({ query }) => query.trim() !== '');
  return count > 0 && !isSearching ? <LockedChatsRow count={count} /> : null;
}
