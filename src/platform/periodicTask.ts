import * as Expo from 'expo-background-task';
import { defineTask } from 'expo-task-manager';

import type { PeriodicTask } from './periodicTask.types';

export const periodicTask: PeriodicTask = {
  define(name, task) {
    defineTask(name, () =>
      task().then(
        () => Expo.BackgroundTaskResult.Success,
        () => Expo.BackgroundTaskResult.Failed,
      ),
    );
  },
  async registerAsync(name, everyMinutes) {
    const status = await Expo.getStatusAsync();
    if (status !== Expo.BackgroundTaskStatus.Available) return;
    await Expo.registerTaskAsync(name, { minimumInterval: everyMinutes });
  },
};
