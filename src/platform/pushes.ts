import Constants from 'expo-constants';
import * as Expo from 'expo-notifications';
import { defineTask } from 'expo-task-manager';

import type { Delivery, Pushes } from './pushes.types';

const projectId = (): string | undefined =>
  Constants.expoConfig?.extra?.eas?.projectId ?? Constants.easConfig?.projectId;

export const pushes: Pushes = {
  defineTask(name, task) {
    defineTask<Delivery['data']>(name, ({ data, error }) =>
      task({ data, error }),
    );
  },
  async registerTaskAsync(name) {
    await Expo.registerTaskAsync(name);
  },
  async tokenAsync() {
    const project = projectId();
    if (!project) return null;
    return (await Expo.getExpoPushTokenAsync({ projectId: project })).data;
  },
  onTokenChange(listener) {
    const subscription = Expo.addPushTokenListener(() => listener());
    return () => subscription.remove();
  },
};
