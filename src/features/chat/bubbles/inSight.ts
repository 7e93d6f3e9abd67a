import type { RefCallback } from 'react';
import type { View, ViewToken } from 'react-native';
import { create } from 'zustand';

import type { Message } from '../../../database/records';

/** Messages on the screen, by their client id. */
const useInSight = create<{ ids: ReadonlySet<string> }>()(() => ({
  ids: new Set(),
}));

/** For the list of messages, which draws many more than are seen. */
export const sightOfList = {
  onViewableItemsChanged(change: { viewableItems: ViewToken<Message>[] }) {
    const ids = change.viewableItems.map(({ item }) => item.clientMessageId);
    useInSight.setState({ ids: new Set(ids) });
  },
};

export const useIsInSight = ({ clientMessageId }: Message): boolean =>
  useInSight(({ ids }) => ids.has(clientMessageId));

/** The same for what needs to know it in a browser, too, where `ref` goes to its view. */
export const useSight = (
  message: Message,
): { isInSight: boolean; ref: RefCallback<View> | undefined } => ({
  isInSight: useIsInSight(message),
  ref: undefined,
});
