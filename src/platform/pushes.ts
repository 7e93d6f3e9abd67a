import Constants from 'expo-constants';
import * as Expo from 'expo-notifications';
import { defineTask } from 'expo-task-manager';

import type { Delivery, Pushes } from './pushes.types';

let deviceToken: string | null = null;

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
    if (!project) {
      console.warn('[push] No project of the relay is set: no pushes come');
      return null;
    }
    return (await Expo.getExpoPushTokenAsync({ projectId: project })).data;
  },
  onTokenChange(listener) {
    // It also tells of each time that somebody asks for the token.
    const subscription = Expo.addPushTokenListener(({ data }) => {
      const isChanged = deviceToken !== null && deviceToken !== data;
      deviceToken = data;
      if (isChanged) listener();
    });
    return () => subscription.remove();
  },
};
