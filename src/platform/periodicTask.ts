import {
  BackgroundTaskResult,
  BackgroundTaskStatus,
  getStatusAsync,
  registerTaskAsync,
} from 'expo-background-task';
import { defineTask } from 'expo-task-manager';

import type { PeriodicTask } from './periodicTask.types';

export const periodicTask: PeriodicTask = {
  define(name, task) {
    defineTask(name, () =>
      task().then(
        () => BackgroundTaskResult.Success,
        () => BackgroundTaskResult.Failed,
      ),
    );
  },
  async registerAsync(name, everyMinutes) {
    if ((await getStatusAsync()) !== BackgroundTaskStatus.Available) return;
    await registerTaskAsync(name, { minimumInterval: everyMinutes });
  },
};
