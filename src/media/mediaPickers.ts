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

async function launch(
  picker: () => Promise<PickedMedia | null>,
): Promise<PickedMedia | null> {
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
    return null;
  }
}

/** One photo from the gallery; null when the person backs out. */
export const pickImageFromLibrary = () => launch(imagePicker.pickImageAsync);

/** Null also when the camera may not be used. */
export async function captureFromCamera(
  kind: 'photo' | 'video',
): Promise<PickedMedia | null> {
  if (!(await ensureCameraPermission())) return null;
  return launch(() => imagePicker.captureAsync(kind));
}
