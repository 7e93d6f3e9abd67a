import { useEffect, useRef } from 'react';

import { t } from '../../i18n';
import { discardPicked } from '../../media/mediaFolder';
import { cropImage } from '../../store/cropRequests';
import { showToast } from '../../store/toasts';
import { useBusy } from '../useBusy';
import { usePhoto } from './usePhoto';

/** A photo while its editor is open, and the files made on the way. */
export function usePhotoWork(uri: string) {
  const photo = usePhoto(uri);
  const [isWorking, runOnce] = useBusy();
  const isOpen = useRef(true);
  const job = useRef<Promise<void>>(undefined);
  /** Those that nobody was given go with the editor. */
  const made = useRef(new Set<string>());
  useEffect(() => {
    isOpen.current = true;
    const left = made.current;
    return () => {
      isOpen.current = false;
      void Promise.resolve(job.current).then(() => left.forEach(discardPicked));
    };
  }, []);

  async function wholePhoto(): Promise<string> {
    const whole = await photo.fileAsync();
    if (whole !== uri) made.current.add(whole);
    return whole;
  }
  return {
    photo,
    isWorking,
    isOpen: () => isOpen.current,
    run: (work: () => Promise<void>) => runOnce(() => (job.current = work())),
    noteMade: (file: string) => void made.current.add(file),
    handOver: (file: string) => void made.current.delete(file),
    /** As it is seen. */
    wholePhoto,
    /** Where it fails, the photo and what lies on it stay as they were. */
    async change(work: () => Promise<void>): Promise<void> {
      try {
        await work();
      } catch (error) {
        if (!isOpen.current) return;
        console.warn('[PhotoEditor] Could not change the photo:', error);
        showToast(t('editor', 'changeFailed'), 'error');
      }
    },
    /** Null when nothing was cut away. */
    async cutAsync(whole: string): Promise<string | null> {
      if (!isOpen.current) return null;
      const part = await cropImage(whole);
      if (part === null || part === whole) return null;
      made.current.add(part);
      return part;
    },
  };
}
