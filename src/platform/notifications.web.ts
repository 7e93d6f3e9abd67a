import type { Notifications } from './notifications.types';

/** A page has none yet. */
export const notifications: Notifications = {
  isAvailable: false,
  tapped: '',
  createChannelAsync: async () => undefined,
  setButtonsAsync: async () => undefined,
  setHandler: () => undefined,
  postAsync: async () => undefined,
  listAsync: async () => [],
  dismissAsync: async () => undefined,
  setBadgeAsync: async () => undefined,
  onResponse: () => () => undefined,
  takeLastResponse: () => null,
};
