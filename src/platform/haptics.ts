import {
  ImpactFeedbackStyle,
  NotificationFeedbackType,
  impactAsync,
  notificationAsync,
  selectionAsync,
} from 'expo-haptics';

const impacts = {
  light: ImpactFeedbackStyle.Light,
  medium: ImpactFeedbackStyle.Medium,
  heavy: ImpactFeedbackStyle.Heavy,
};

const notices = {
  success: NotificationFeedbackType.Success,
  warning: NotificationFeedbackType.Warning,
  error: NotificationFeedbackType.Error,
};

export type Impact = keyof typeof impacts;

// A phone that can't or won't vibrate must not disturb what the tap is for.
const ignored = () => undefined;

export const haptics = {
  impact(strength: Impact = 'light'): void {
    impactAsync(impacts[strength]).catch(ignored);
  },
  selection(): void {
    selectionAsync().catch(ignored);
  },
  notice(kind: keyof typeof notices): void {
    notificationAsync(notices[kind]).catch(ignored);
  },
};
