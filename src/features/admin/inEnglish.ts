import { type AlertButton, showAlert } from '../../store/dialogs';
import { showToast, type ToastTone } from '../../store/toasts';
import { leftToRight } from '../../utils/leftToRight';
import { reasonOf } from '../../utils/reasonOf';

/** A person's name can hold marks that turn round whatever stands behind it. */
const withoutTurns = (text: string): string =>
  text.replace(/[\u202a-\u202e\u2066-\u2069]/g, '');

/** Dialogs of the dashboard, which speaks English whatever the application speaks. */
export const askInEnglish = (
  title: string,
  message: string,
  buttons: readonly AlertButton[],
): void =>
  showAlert(withoutTurns(title), message, buttons, { isEnglish: true });

export const showFailureInEnglish = (title: string, error: unknown): void =>
  askInEnglish(title, reasonOf(error, 'Please try again.'), [{ text: 'OK' }]);

export const toastInEnglish = (message: string, tone?: ToastTone): void =>
  showToast(leftToRight(withoutTurns(message)), tone);
