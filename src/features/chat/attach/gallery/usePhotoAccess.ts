import { useEffect, useRef, useState } from 'react';

import { appState } from '../../../../platform/appState';
import { permissions } from '../../../../platform/permissions';
import type { PermissionState } from '../../../../platform/permissions.types';
import { photoLibrary } from '../../../../platform/photoLibrary';
import { withAppLockHeld } from '../../../../services/appLockHold';
import { buildHasPhotoAccess } from './photoAccess';
import { reportGallery } from './reportGallery';

export type PhotoAccess = 'checking' | 'granted' | 'denied' | 'old-build';

const request = () => withAppLockHeld(photoLibrary.requestAccessAsync);

/** What is held already, or what the person answers now. */
async function checkAccess(): Promise<PermissionState> {
  const held = await photoLibrary.readAccessAsync();
  return held.granted || !held.canAskAgain ? held : request();
}

/** For one opening of the sheet: asks once by itself, then when told to. */
export function usePhotoAccess() {
  const [photoAccess, setPhotoAccess] = useState<PhotoAccess>(() =>
    buildHasPhotoAccess() ? 'checking' : 'old-build',
  );
  const canAskAgain = useRef(true);

  useEffect(() => {
    if (!buildHasPhotoAccess()) {
      reportGallery('this build has no photo access');
      return;
    }
    let isOpen = true;
    checkAccess()
      .then((answer) => {
        if (!isOpen) return;
        canAskAgain.current = answer.canAskAgain;
        setPhotoAccess(answer.granted ? 'granted' : 'denied');
        if (!answer.granted)
          reportGallery(
            `photo access refused (can ask again: ${answer.canAskAgain})`,
          );
      })
      .catch((error: unknown) => {
        console.warn('[AttachmentSheet] Photo access check failed:', error);
        reportGallery('photo access check failed', error);
        if (isOpen) setPhotoAccess('denied');
      });
    return () => {
      isOpen = false;
    };
  }, []);

  // The person may come back from the settings, having allowed it there.
  useEffect(() => {
    if (photoAccess !== 'denied') return;
    return appState.onChange((visibility) => {
      if (visibility !== 'active') return;
      photoLibrary.readAccessAsync().then(
        ({ granted }) => granted && setPhotoAccess('granted'),
        () => undefined,
      );
    });
  }, [photoAccess]);

  async function allowPhotos(): Promise<void> {
    try {
      if (canAskAgain.current) {
        const answer = await request();
        canAskAgain.current = answer.canAskAgain;
        if (answer.granted) setPhotoAccess('granted');
        if (answer.granted || answer.canAskAgain) return;
      }
      await permissions.openSettingsAsync();
    } catch {
      await permissions.openSettingsAsync().catch(() => undefined);
    }
  }

  return { photoAccess, allowPhotos };
}
