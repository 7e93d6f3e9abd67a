import { create } from 'zustand';

import { onSignOut } from '../../../services/signOutHooks';
import type { ChatListView } from './visibleChats';

const FRESH: ChatListView = { filter: 'all', query: '', isFolderOpen: false };

/**
 * What a person chose to see. On a wide screen each chat that is opened brings a
 * list of its own, which has to look like the one that was tapped.
 */
export const useListViewStore = create<ChatListView>()(() => FRESH);

onSignOut(() => useListViewStore.setState(FRESH));
