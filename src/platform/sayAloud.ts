import { AccessibilityInfo } from 'react-native';

/** Has a screen reader say what isn't shown as a text of its own. */
export function sayAloud(text: string): void {
  AccessibilityInfo.announceForAccessibility(text);
}
