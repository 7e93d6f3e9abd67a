type LiveItem<Item> = {
  /** Null until it was read for the first time. */
  item: Item | null;
  /** What an action of this person's led to, or will lead to. No read begun earlier undoes it. */
  show: (item: Item) => void;
  refresh: () => Promise<void>;
};

type Options<Item> = {
  /** Names it among all; null: there is nothing to read. */
  id: string | null;
  /** Whether its message is on the screen: nothing else is asked for. */
  isInSight: boolean;
  read: (id: string) => Promise<Item>;
  /** When to read it again; null: not by itself. */
  everyMs: (item: Item | null) => number | null;
};

/** Something that the server keeps and a message shows, as this phone knew it last. */
export function useLiveItem<Item>(_: Options<Item>): LiveItem<Item> {
  return { item: null, show: () => undefined, refresh: async () => undefined };
}
