import { beforeEach, expect, test, vi } from 'vitest';

import {
  dismissAlert,
  isSheet,
  pressAlertButton,
  showAlert,
  useDialogStore,
  type AlertButton,
  type AlertOptions,
} from './dialogs';

const shown = () => useDialogStore.getState().queue[0];

beforeEach(() => {
  vi.useFakeTimers();
  useDialogStore.setState({ queue: [] });
});

test('dialogs come one at a time; a handler finds its own one gone', () => {
  const titles: (string | undefined)[] = [];
  const button = { onPress: () => titles.push(shown()?.title) };
  showAlert('first', '', [button]);
  showAlert('second');
  const first = shown();
  if (!first) throw new Error('No dialog');
  // A second tap, while it goes away, must not answer the next one.
  pressAlertButton(first, button);
  pressAlertButton(first, button);
  expect(titles).toEqual([]);
  vi.runAllTimers();
  expect(titles).toEqual(['second']);
  expect(shown()?.buttons).toEqual([{ text: 'OK' }]);
});

const plain = { text: 'A' };
const cancel = { text: 'Cancel', style: 'cancel' } as const;
const remove = { text: 'Remove', style: 'destructive' } as const;

// What the back button does: the label whose handler runs, 'dismissed', or
// 'stays'.
test.each<[string, AlertButton[], AlertOptions, string]>([
  ['one button', [plain], {}, 'A'],
  ['cancel after a destructive one', [remove, cancel], {}, 'Cancel'],
  ['two choices', [plain, remove], {}, 'stays'],
  ['two choices, cancelable', [plain, remove], { cancelable: true }, 'gone'],
])('leaving a dialog with %s', (_, buttons, options, expected) => {
  let outcome = 'stays';
  showAlert(
    'Title',
    undefined,
    buttons.map((button) => ({
      ...button,
      onPress: () => (outcome = button.text ?? ''),
    })),
    { ...options, onDismiss: () => (outcome = 'gone') },
  );
  const request = shown();
  if (request) dismissAlert(request);
  vi.runAllTimers();
  expect(outcome).toBe(expected);
  expect(shown() === undefined).toBe(expected !== 'stays');
});

test('many choices, or choices with icons, make a sheet', () => {
  const withIcon: AlertButton = { text: 'B', icon: 'camera-outline' };
  const sheets = [
    [plain, cancel],
    [plain, remove, cancel],
    [withIcon, cancel],
  ].map((buttons) => {
    showAlert('Title', undefined, buttons);
    const request = useDialogStore.getState().queue.at(-1);
    return request && isSheet(request);
  });
  expect(sheets).toEqual([false, true, true]);
});
