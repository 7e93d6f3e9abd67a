import { useState } from 'react';

import type { PhotoSource } from '../../components/PhotoSourceSheet';
import { t } from '../../i18n';
import { useAuthStore } from '../../services/authStore';
import {
  captureAndUploadAvatar,
  pickAndUploadAvatar,
  removeAvatar,
} from './avatarService';

const actions: Record<PhotoSource, () => Promise<unknown>> = {
  camera: captureAndUploadAvatar,
  library: pickAndUploadAvatar,
  remove: removeAvatar,
};

/** What the settings call the ways to a photo. */
export const settingsPhotoWords = () => ({
  camera: t('accountScreen', 'takePhoto'),
  library: t('accountScreen', 'chooseGallery'),
  cancel: t('common', 'cancel'),
});

/** The own profile picture and what changes it, once at a time. */
export function useOwnPhoto(onFailure: (source: PhotoSource) => void) {
  const photo = useAuthStore((state) => state.profile?.avatarUrl ?? null);
  const [isBusy, setIsBusy] = useState(false);

  async function change(source: PhotoSource) {
    if (isBusy) return;
    setIsBusy(true);
    try {
      await actions[source]();
      await useAuthStore.getState().refreshProfile();
    } catch (error) {
      console.warn('[profile] Photo not changed:', error);
      onFailure(source);
    } finally {
      setIsBusy(false);
    }
  }

  return { photo, isBusy, change };
}
