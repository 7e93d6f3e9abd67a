import { useCallback, useEffect, useSyncExternalStore } from 'react';

import { useScreenVisible } from '../../../components/useScreenVisible';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message, MessageType } from '../../../database/records';
import {
  actOnItem,
  type Change,
  liveItem,
  refreshItem,
  showItem,
} from './liveItems';

type LiveItem<Item> = {
  /** Null until it was read for the first time. */
  item: Item | null;
  /** What an action of this person's led to. No read begun earlier undoes it. */
  show: (item: Item) => void;
  /**
   * Does something with it and shows what has become of it; `change` shows that at
   * once. Its errors are to be shown.
   */
  act: (send: () => Promise<Item>, change?: Change<Item>) => Promise<void>;
  refresh: () => Promise<void>;
};

type Options<Item> = {
  /** Any message may name an item of another kind, which this card can't draw. */
  kind: MessageType;
  /** Names it among those of its kind; null: there is nothing to read. */
  id: string | null;
  /** The message that shows it, for what is to be read without a network, too. */
  keptWith?: Message;
  /** Whether its message is on the screen: nothing else is asked for. */
  isInSight: boolean;
  read: (id: string) => Promise<Item>;
  /** When to read it again; null: not by itself. */
  everyMs: (item: Item | null) => number | null;
};

/** A card that only flies past asks for nothing. */
const LOOK_MS = 150;
/** Nor does one that comes back so soon. */
const FRESH_MS = 3_000;

/** Something that the server keeps and a message shows, as this phone knew it last. */
export function useLiveItem<Item>({
  kind,
  id,
  keptWith,
  isInSight,
  read,
  everyMs,
}: Options<Item>): LiveItem<Item> {
  const name = `${kind} ${id}`;
  const listen = useCallback(
    (listener: () => void) => {
      if (id === null) return () => undefined;
      const { listeners } = liveItem(name);
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    [id, name],
  );
  const item = useSyncExternalStore(listen, () =>
    id === null ? null : liveItem<Item>(name).shown,
  );
  const refresh = useStableCallback(async () => {
    if (id !== null) await refreshItem(liveItem<Item>(name), () => read(id));
  });
  const restOf = useStableCallback(() =>
    everyMs(id === null ? null : liveItem<Item>(name).shown),
  );

  const keptWithId = keptWith?.clientMessageId;
  useEffect(() => {
    if (id !== null && keptWithId) liveItem(name).keptWith = keptWithId;
  }, [id, name, keptWithId]);

  const isSeen = useScreenVisible() && isInSight;
  useEffect(() => {
    if (id === null || !isSeen) return;
    const live = liveItem(name);
    let timer: ReturnType<typeof setTimeout> | undefined;
    function wait(restMs: number, atLeastMs = 0): void {
      const left = live.readAt + restMs - performance.now();
      timer = setTimeout(
        () => void takeTurn(restMs),
        Math.max(atLeastMs, Math.ceil(left)),
      );
    }
    async function takeTurn(restMs: number): Promise<void> {
      const turn = timer;
      // Unless another card of the same has just read it.
      if (performance.now() >= live.readAt + restMs) await refresh();
      // Whoever looks elsewhere meanwhile has ended it.
      if (timer !== turn) return;
      const rest = restOf();
      if (rest !== null) wait(rest, LOOK_MS);
    }
    wait(FRESH_MS, LOOK_MS);
    return () => {
      clearTimeout(timer);
      timer = undefined;
    };
  }, [id, name, isSeen, refresh, restOf]);

  return {
    item,
    show: (shown) => {
      if (id !== null) showItem(liveItem<Item>(name), shown);
    },
    act: async (send, change) => {
      if (id !== null)
        await actOnItem(liveItem<Item>(name), send, () => read(id), change);
    },
    refresh,
  };
}
