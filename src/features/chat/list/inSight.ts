import type { ViewToken } from '@shopify/flash-list';
import { create } from 'zustand';

import type { ConversationPreview } from '../../../database/records';

type InSight = {
  /** The chats that somebody sees, or saw last before they opened one. */
  ids: string[];
  /** Where those stand in the list: others when it is scrolled. */
  places: number[];
  /** The first ones stand on the screen, or there is none to stand there. */
  areDrawn: boolean;
};

export const useInSightStore = create<InSight>(() => ({
  ids: [],
  places: [],
  areDrawn: false,
}));

/** Once the frame that has them is there: what follows would hold it up. */
export const noteDrawn = () =>
  void setTimeout(() => useInSightStore.setState({ areDrawn: true }), 0);

let chats: ConversationPreview[] = [];

function tell(places: number[]): void {
  const ids = places.flatMap((place) => chats[place]?.id ?? []);
  const before = useInSightStore.getState();
  if (places !== before.places || ids.join() !== before.ids.join())
    useInSightStore.setState({ ids, places });
}

/** The list says which places somebody sees, not when others stand there. */
export function putInSight(shown: ConversationPreview[]): void {
  chats = shown;
  tell(useInSightStore.getState().places);
}

export function onViewableItemsChanged({
  viewableItems,
}: {
  viewableItems: ViewToken<ConversationPreview>[];
}): void {
  // While it is hidden, a browser's list has no room for any.
  if (viewableItems.length === 0) return;
  tell(viewableItems.flatMap(({ index }) => index ?? []));
}
