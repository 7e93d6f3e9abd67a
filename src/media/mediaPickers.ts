import { t } from '../i18n';
import { imagePicker } from '../platform/imagePicker';
import {
  PickerLostError,
  type PickedMedia,
} from '../platform/imagePicker.types';
import { withAppLockHeld } from '../services/appLockHold';
import { reportError } from '../services/crashReporter';
import { ensureCameraPermission } from '../services/permissions';
import { restartApp } from '../services/restartApp';
import { showAlert } from '../store/dialogs';
import { showToast } from '../store/toasts';
import { noteCamera } from './leftPhoto';
import { mediaFrom } from './mediaFrom';

const LIMIT = 20;

/** What the picker gives, or the other value when the system has lost it. */
async function launch<T>(
  picker: () => Promise<T>,
  otherwise: T,
  forChat: string | null = null,
): Promise<T> {
  noteCamera(forChat);
  try {
    return await withAppLockHeld(picker);
  } catch (error) {
    if (!(error instanceof PickerLostError)) throw error;
    reportError(error.cause, { where: 'picker-lost' });
    showAlert(
      'Restart Wendral',
      'Android stopped Wendral from opening the gallery or camera this time. A quick restart fixes it, and your chats stay as they are.',
      [
        { text: 'Not now', style: 'cancel' },
        { text: 'Restart', onPress: () => void restartApp() },
      ],
    );
    return otherwise;
  } finally {
    if (forChat !== null) noteCamera(null);
  }
}

const pickOne = (kinds: PickedMedia['kind'][]) =>
  launch(() => imagePicker.pickAsync(kinds), null);

// Empty-handed when the person backs out.

export const pickFromLibrary = () => pickOne(['image', 'video']);
export const pickImageFromLibrary = () => pickOne(['image']);
export async function pickMultipleFromLibrary(): Promise<PickedMedia[]> {
  const picked = await launch(() => imagePicker.pickSeveralAsync(LIMIT), []);
  if (picked.length > LIMIT)
    showToast(t('gallery', 'maxSelected', { count: LIMIT }));
  return mediaFrom(picked.slice(0, LIMIT));
}

/**
 * Null also when the camera may not be used. A photo for a chat waits there when
 * the application ends behind the camera.
 */
export async function captureFromCamera(
  kind: 'photo' | 'video',
  forChat?: string,
): Promise<PickedMedia | null> {
  if (!(await ensureCameraPermission())) return null;
  return launch(() => imagePicker.captureAsync(kind), null, forChat);
}
