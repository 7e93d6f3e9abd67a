import { useRouter } from 'expo-router';
import { useContext } from 'react';
import { StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { AnimatedPressable } from '../../../components/AnimatedPressable';
import { ComposeMark } from '../../../components/brand/BrandMark';
import { BRAND_COMPOSE_TILE } from '../../../components/brand/shapes';
import { InsideTabBarContext } from '../../../components/Screen';
import { useTranslation } from '../../../i18n';
import { useAppearanceStore } from '../../../theme/appearanceStore';
import { DEFAULT_ACCENT_KEY } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { shadows, spacing } from '../../../theme/tokens';

const SIDE = 58;

/** From the end of the screen to the button. */
function useDistance(): number {
  const insets = useSafeAreaInsets();
  const insideTabBar = useContext(InsideTabBarContext);
  return spacing.lg + (insideTabBar ? 0 : insets.bottom + spacing.md);
}

/** What the end of the list keeps free. */
export const useRoomForNewChat = () => useDistance() + SIDE + spacing.lg;

/** Floats over the list. */
export function NewChatButton() {
  const theme = useTheme();
  const { t } = useTranslation();
  const router = useRouter();
  const distance = useDistance();
  const hasOwnAccent = useAppearanceStore(
    (state) => state.accentKey !== DEFAULT_ACCENT_KEY,
  );
  return (
    <AnimatedPressable
      aria-label={t('nav', 'newChat')}
      activeScale={0.92}
      onPress={() => router.push('/contacts?mode=new-chat')}
      containerStyle={[styles.place, { bottom: distance }]}
      style={[
        styles.tile,
        shadows.large,
        {
          backgroundColor: hasOwnAccent
            ? theme.bubbleOutgoing
            : BRAND_COMPOSE_TILE,
        },
      ]}
    >
      <ComposeMark size={34} />
    </AnimatedPressable>
  );
}

const styles = StyleSheet.create({
  place: { position: 'absolute', end: spacing.lg },
  tile: {
    width: SIDE,
    height: SIDE,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
