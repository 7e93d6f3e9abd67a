import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useRef, useState } from 'react';

import {
  type BusinessProfile,
  getMyBusinessProfile,
  saveMyBusinessProfile,
} from '../productivity/businessProfile';

type Texts = Omit<BusinessProfile, 'verifiedAt'>;

const NOTHING_YET: BusinessProfile = {
  category: '',
  description: '',
  address: '',
  website: '',
  welcomeMessage: '',
  awayMessage: '',
  verifiedAt: null,
};

/** What is stored, and over it what the person has changed since. */
export function useBusinessProfile() {
  const [stored, setStored] = useState<BusinessProfile | null>(null);
  const [edits, setEdits] = useState<Partial<Texts>>({});
  const [hasFailed, setHasFailed] = useState(false);
  const saves = useRef(0);

  const load = useCallback(async () => {
    const before = saves.current;
    setHasFailed(false);
    try {
      const profile = (await getMyBusinessProfile()) ?? NOTHING_YET;
      // What was saved meanwhile is newer than the answer.
      if (saves.current === before) setStored(profile);
    } catch (error) {
      console.warn('[settings] Could not read the business profile:', error);
      setHasFailed(true);
    }
  }, []);
  useFocusEffect(useCallback(() => void load(), [load]));

  return {
    /** Null until the stored one was read: it would be erased otherwise. */
    profile: stored && { ...stored, ...edits },
    hasFailed,
    load,
    edit: (change: Partial<Texts>) =>
      setEdits((before) => ({ ...before, ...change })),
    /** Its errors are to be shown. */
    async save(): Promise<void> {
      if (!stored) return;
      const saved = { ...stored, ...edits };
      await saveMyBusinessProfile(saved);
      saves.current += 1;
      setStored(saved);
      // What was typed meanwhile is still to be saved.
      setEdits((now) => (now === edits ? {} : now));
    },
  };
}
