import { useRef, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { t } from '../../../i18n';
import type { PickedMedia } from '../../../platform/imagePicker.types';
import type { LibraryItem } from '../../../platform/photoLibrary.types';
import { showToast } from '../../../store/toasts';
import { pickedFromAsset } from './gallery/libraryItems';

/** More are no longer looked at one by one. */
export const MAX_SELECTED = 30;

/** What is chosen in the gallery, in the order chosen. */
export function useSelection(onPick: (items: PickedMedia[]) => void) {
  const [selecting, setSelecting] = useState(false);
  const [selection, setSelection] = useState<LibraryItem[]>([]);
  const [busy, setBusy] = useState(false);
  const isPicking = useRef(false);

  async function pick(items: LibraryItem[]): Promise<void> {
    if (isPicking.current || items.length === 0) return;
    isPicking.current = true;
    setBusy(true);
    try {
      onPick(await Promise.all(items.map(pickedFromAsset)));
    } finally {
      isPicking.current = false;
      setBusy(false);
    }
  }

  const toggle = useStableCallback((item: LibraryItem) => {
    const others = selection.filter(({ id }) => id !== item.id);
    if (others.length < selection.length) setSelection(others);
    else if (others.length < MAX_SELECTED) setSelection([...others, item]);
    else showToast(t('gallery', 'maxSelected', { count: MAX_SELECTED }));
  });

  return {
    selecting,
    selection,
    busy,
    toggle,
    begin: () => setSelecting(true),
    end() {
      setSelecting(false);
      setSelection([]);
    },
    tap: useStableCallback((item: LibraryItem) => {
      if (selecting) toggle(item);
      else void pick([item]);
    }),
    send: () => void pick(selection),
  };
}

export type Selection = ReturnType<typeof useSelection>;
