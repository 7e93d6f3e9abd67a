import { useAnimatedStyle } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { spacing } from '../../../theme/tokens';
import { useKeyboardPanelHeight } from '../emoji/keyboardPanel';
import { following } from './slide';
import { useLift } from './useChatLift';

/** From the field above an open panel down to the end of the screen. */
export const usePanelRoom = (): number =>
  useKeyboardPanelHeight() + useSafeAreaInsets().bottom + spacing.md;

/**
 * Moves a panel in together with the field, from this much lower. It has to be on
 * what is there before the panel: a new view would follow a frame later.
 */
export function useRising(way: number) {
  const { at, ms } = useLift().slide;
  const panelHeight = useKeyboardPanelHeight();
  return useAnimatedStyle(() => ({
    transform: [{ translateY: way * (1 - at.get() / panelHeight) }],
    ...following(ms.get()),
  }));
}
