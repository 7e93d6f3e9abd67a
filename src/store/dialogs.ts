import { create } from 'zustand';

import { t } from '../i18n';
import type { IconName } from '../theme/iconName';
import { reasonOf } from '../utils/reasonOf';
import { isCallAbove } from './appLockState';

export type AlertButton = {
  text?: string;
  style?: 'cancel' | 'destructive';
  onPress?: () => void;
  /** Any icon among the buttons makes the dialog a sheet of choices. */
  icon?: IconName;
};

export type AlertOptions = {
  /** Lets a dialog without a cancel button be closed beside its buttons. */
  cancelable?: boolean;
  onDismiss?: () => void;
  /** The message is long, to be read from its lines' beginnings. */
  isText?: boolean;
  /** The message is still to come. */
  isWaiting?: boolean;
  /** In every language, so it runs from left to right in all of them. */
  isEnglish?: boolean;
};

export type AlertRequest = {
  id: number;
  title: string;
  message?: string;
  buttons: readonly AlertButton[];
  options: AlertOptions;
  /** Asked by a call's screen that stands above the lock, and shown there. */
  aboveLock: boolean;
};

type DialogState = {
  /** Shown one at a time, oldest first. */
  queue: readonly AlertRequest[];
  push: (request: AlertRequest) => void;
  remove: (request: AlertRequest) => void;
};

export const useDialogStore = create<DialogState>()((set) => ({
  queue: [],
  push: (request) => set(({ queue }) => ({ queue: [...queue, request] })),
  remove: (request) =>
    set(({ queue }) => ({ queue: queue.filter((one) => one !== request) })),
}));

/** The oldest that waits where a person can see it. */
export const dialogIn = ({ queue }: DialogState, aboveLock: boolean) =>
  queue.find((request) => request.aboveLock === aboveLock);

let lastId = 0;

type Alert = [
  title: string,
  message?: string,
  buttons?: readonly AlertButton[],
  options?: AlertOptions,
];

/** Returns what takes the question back when nobody waits for an answer any more. */
export function showPassingAlert(
  ...[title, message, buttons = [], options = {}]: Alert
): () => void {
  lastId += 1;
  const request: AlertRequest = {
    id: lastId,
    title,
    message: message || undefined,
    buttons: buttons.length > 0 ? buttons : [{ text: t('chat', 'ok') }],
    options,
    aboveLock: isCallAbove(),
  };
  const { push, remove } = useDialogStore.getState();
  push(request);
  return () => remove(request);
}

/** Every message, question and small choice that asks for an answer. */
export function showAlert(...alert: Alert): void {
  showPassingAlert(...alert);
}

/** What came to nothing, and why, as far as the failure says it. */
export const showFailure = (title: string, error: unknown): void =>
  showAlert(title, reasonOf(error, t('contactInfo', 'tryAgain')));

type Question = {
  title: string;
  body?: string;
  /** What the person says yes to. */
  yes: string;
  onYes: () => void;
};

/** Like `askFirst`. Returns what takes the question back. */
export const askInPassing = ({ title, body, yes, onYes }: Question) =>
  showPassingAlert(title, body, [
    { text: t('common', 'cancel'), style: 'cancel' },
    { text: yes, style: 'destructive', onPress: onYes },
  ]);

/** Before anything is done that can't be taken back. */
export function askFirst(question: Question): void {
  askInPassing(question);
}

export const cancelButtonOf = ({ buttons }: AlertRequest) =>
  buttons.find(({ style }) => style === 'cancel');

export const isSheet = ({ buttons }: AlertRequest): boolean =>
  buttons.length >= 3 || buttons.some(({ icon }) => icon !== undefined);

/**
 * Only the dialog that is shown can be answered, and only once. The handler runs
 * when it has gone, so that it can open another.
 */
function close(request: AlertRequest, handler: (() => void) | undefined) {
  const state = useDialogStore.getState();
  if (dialogIn(state, request.aboveLock) !== request) return;
  state.remove(request);
  if (handler) setTimeout(handler, 0);
}

export const pressAlertButton = (
  request: AlertRequest,
  button: AlertButton,
): void => close(request, button.onPress);

/** The back button, or a tap beside the dialog. */
export function dismissAlert(request: AlertRequest): void {
  const { buttons, options } = request;
  const cancel = cancelButtonOf(request);
  if (cancel) close(request, cancel.onPress);
  else if (buttons.length === 1) close(request, buttons[0]?.onPress);
  else if (options.cancelable) close(request, options.onDismiss);
}

/** For somebody who goes elsewhere: there, a question would mean something else. */
export const dismissAlerts = (): void =>
  useDialogStore.getState().queue.forEach(dismissAlert);

/** Its questions go with the call that stood above the lock. */
export function dropAlertsAboveLock(): void {
  const { queue, remove } = useDialogStore.getState();
  queue.filter(({ aboveLock }) => aboveLock).forEach(remove);
}
