import type { ViewToken } from '@shopify/flash-list';
import { create } from 'zustand';

import type { ConversationPreview } from '../../../database/records';

type InSight = {
  /** The chats that somebody sees, or saw last before they opened one. */
  ids: string[];
  /** The first ones stand on the screen, or there is none to stand there. */
  areDrawn: boolean;
};

export const useInSightStore = create<InSight>(() => ({
  ids: [],
  areDrawn: false,
}));

/** Once the frame that has them is there: what follows would hold it up. */
export const noteDrawn = () =>
  void setTimeout(() => useInSightStore.setState({ areDrawn: true }), 0);

let chats: ConversationPreview[] = [];
let places: number[] = [];

function tell(): void {
  const ids = places.flatMap((place) => chats[place]?.id ?? []);
  const before = useInSightStore.getState().ids;
  if (ids.join() !== before.join()) useInSightStore.setState({ ids });
}

/** The list says which places somebody sees, not when others stand there. */
export function putInSight(shown: ConversationPreview[]): void {
  chats = shown;
  tell();
}

export function onViewableItemsChanged({
  viewableItems,
}: {
  viewableItems: ViewToken<ConversationPreview>[];
}): void {
  // While it is hidden, a browser's list has no room for any.
  if (viewableItems.length === 0) return;
  places = viewableItems.flatMap(({ index }) => index ?? []);
  tell();
}
