import { type AlertButton, showAlert } from '../../store/dialogs';
import { showToast, type ToastTone } from '../../store/toasts';
import { leftToRight } from '../../utils/leftToRight';
import { reasonOf } from '../../utils/reasonOf';

/** Dialogs of the dashboard, which speaks English whatever the application speaks. */
export const askInEnglish = (
  title: string,
  message: string,
  buttons: readonly AlertButton[],
): void => showAlert(title, message, buttons, { isEnglish: true });

export const showFailureInEnglish = (title: string, error: unknown): void =>
  askInEnglish(title, reasonOf(error, 'Please try again.'), [{ text: 'OK' }]);

export const toastInEnglish = (message: string, tone?: ToastTone): void =>
  showToast(leftToRight(message), tone);
