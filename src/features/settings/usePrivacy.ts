import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useRef, useState } from 'react';

import { requireConnection } from '../../store/networkStore';
import {
  getKnownPrivacy,
  getUserSettings,
  type PrivacySettings,
  updatePrivacySettings,
} from '../../sync/userSettingsService';

export type Saving = 'idle' | 'saving' | 'failed';

/**
 * What the account said last is there at once. A choice is shown at once, too, but
 * goes back when the server hasn't taken it: nobody may believe that something is
 * hidden while others see it.
 */
export function usePrivacy() {
  const [privacy, setPrivacy] = useState<PrivacySettings | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [saving, setSaving] = useState<Saving>('idle');
  const choices = useRef(0);

  const load = useCallback(async () => {
    const before = choices.current;
    setHasFailed(false);
    try {
      const known = await getKnownPrivacy();
      setPrivacy((shown) => shown ?? known);
      requireConnection();
      const settings = await getUserSettings();
      // What was chosen meanwhile is newer than the answer.
      if (choices.current === before) setPrivacy(settings.privacy);
    } catch (error) {
      console.warn('[privacy] Could not read the choices:', error);
      setHasFailed(true);
    }
  }, []);
  useFocusEffect(useCallback(() => void load(), [load]));

  /** One at a time; false when it wasn't saved. */
  async function choose(change: Partial<PrivacySettings>): Promise<boolean> {
    if (!privacy) return false;
    choices.current += 1;
    setSaving('saving');
    setPrivacy({ ...privacy, ...change });
    try {
      requireConnection();
      setPrivacy((await updatePrivacySettings(change)).privacy);
      setSaving('idle');
      return true;
    } catch (error) {
      console.warn('[privacy] Could not save a choice:', error);
      setPrivacy(privacy);
      setSaving('failed');
      return false;
    }
  }

  return { privacy, hasFailed, saving, load, choose };
}
