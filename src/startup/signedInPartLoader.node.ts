import { removeLeftReminders } from '../features/productivity/reminders';
import { removeLeftTodoReminders } from '../features/todo/todoReminders';
import { sodium } from '../platform/sodium';
import { restoreWords } from '../sync/restoreWords';
import { startAccountServices } from './accountServices';

/**
 * No screens here, and nothing that comes later: several phones share the
 * process.
 */
export const loadSignedInPart = async (): Promise<void> => sodium.ready;
export const hasSignedInPart = () => true;
export const onSignedInPart: (tell: () => void) => () => void = () => () =>
  undefined;
export const signedInPart = () => ({
  removeLeftReminders,
  removeLeftTodoReminders,
  restoreWords,
  startAccountServices,
});
