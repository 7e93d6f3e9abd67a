import type {
  AccessibilityActionEvent,
  AccessibilityProps,
} from 'react-native';

import { t } from '../i18n';

const HOLD = 'hold';

/** Screen readers offer what holding does among their actions. */
export const holding = (
  hold: (() => void) | null | undefined,
): AccessibilityProps | null | undefined =>
  hold && {
    accessibilityActions: [{ name: HOLD, label: t('call', 'moreOptions') }],
    onAccessibilityAction({ nativeEvent }: AccessibilityActionEvent) {
      if (nativeEvent.actionName === HOLD) hold();
    },
  };
