import * as Expo from 'expo-notifications';
import { isRunningInExpoGo } from 'expo';

import type { Notifications } from './notifications.types';

const IMPORTANCE = {
  low: Expo.AndroidImportance.LOW,
  high: Expo.AndroidImportance.HIGH,
  max: Expo.AndroidImportance.MAX,
};

export const notifications: Notifications = {
  isAvailable: !isRunningInExpoGo(),
  tapped: Expo.DEFAULT_ACTION_IDENTIFIER,
  async createChannelAsync(id, { importance, shownInFull, sound, ...channel }) {
    await Expo.setNotificationChannelAsync(id, {
      ...channel,
      importance: IMPORTANCE[importance],
      // Any name counts as a file; none at all means the phone's own sound.
      ...(sound !== 'default' && { sound }),
      ...(shownInFull && {
        lockscreenVisibility: Expo.AndroidNotificationVisibility.PUBLIC,
      }),
    });
  },
  async setButtonsAsync(category, buttons) {
    await Expo.setNotificationCategoryAsync(
      category,
      buttons.map(({ identifier, title, opensApp, field }) => ({
        identifier,
        buttonTitle: title,
        options: { opensAppToForeground: opensApp },
        ...(field && {
          textInput: {
            submitButtonTitle: field.submit,
            placeholder: field.placeholder,
          },
        }),
      })),
    );
  },
  setHandler(handler) {
    Expo.setNotificationHandler({
      async handleNotification(notification) {
        const { banner, list, sound, badge } = handler(notification);
        return {
          shouldShowBanner: banner,
          shouldShowList: list,
          shouldPlaySound: sound,
          shouldSetBadge: badge,
        };
      },
    });
  },
  async postAsync({ identifier, channel, category, silent, ...content }) {
    await Expo.scheduleNotificationAsync({
      identifier,
      content: {
        ...content,
        sound: silent ? false : 'default',
        priority: silent ? 'low' : 'max',
        ...(category && { categoryIdentifier: category }),
      },
      trigger: { channelId: channel },
    });
  },
  listAsync: () => Expo.getPresentedNotificationsAsync(),
  dismissAsync: (identifier) => Expo.dismissNotificationAsync(identifier),
  async setBadgeAsync(count) {
    await Expo.setBadgeCountAsync(count);
  },
  onResponse(listener) {
    const subscription = Expo.addNotificationResponseReceivedListener(listener);
    return () => subscription.remove();
  },
  takeLastResponse() {
    const response = Expo.getLastNotificationResponse();
    Expo.clearLastNotificationResponse();
    return response;
  },
};
