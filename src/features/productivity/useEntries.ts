import { useRef, useState } from 'react';
import type { TextInput } from 'react-native';

import { MOST_OPTIONS } from './productivityService';

const FEWEST = 2;

/** The options of a poll or the items of a list while they are written. */
export function useEntries() {
  const [entries, setEntries] = useState(() =>
    Array.from({ length: FEWEST }, (_, key) => ({ key, text: '' })),
  );
  const lastKey = useRef(FEWEST - 1);
  const fields = useRef(new Map<number, TextInput>());

  const canAdd = entries.length < MOST_OPTIONS;
  function add(): void {
    lastKey.current += 1;
    setEntries([...entries, { key: lastKey.current, text: '' }]);
  }

  return {
    entries,
    texts: entries.map(({ text }) => text),
    /** Those that came later are there to be typed into at once. */
    isAdded: (key: number) => key >= FEWEST,
    canAdd,
    canRemove: entries.length > FEWEST,
    add,
    remove: (key: number) =>
      setEntries(entries.filter((entry) => entry.key !== key)),
    write: (key: number, text: string) =>
      setEntries(
        entries.map((entry) => (entry.key === key ? { key, text } : entry)),
      ),
    hold(key: number, field: TextInput | null): void {
      if (field) fields.current.set(key, field);
      else fields.current.delete(key);
    },
    focusFirst: () => fields.current.get(entries[0]?.key ?? 0)?.focus(),
    /** To the next field, or to a new one after the last that was filled. */
    goOn(index: number): void {
      const next = entries[index + 1];
      if (next) fields.current.get(next.key)?.focus();
      else if (canAdd && entries[index]?.text.trim()) add();
      else fields.current.get(entries[index]?.key ?? 0)?.blur();
    },
  };
}

export type Entries = ReturnType<typeof useEntries>;
