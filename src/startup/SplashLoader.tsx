import { LinearGradient } from 'expo-linear-gradient';
import { useEffect } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';

import { BrandMark } from '../components/brand/BrandMark';
import { LeftToRight } from '../components/LeftToRight';
import { useLater } from '../components/useLater';
import { useTranslation } from '../i18n';
import { isDarkTheme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { palette } from '../theme/tokens';

const TRACK = 132;
const BAR = 48;
const ONE_WAY_MS = 850;

/** Most starts take less: a picture that comes and goes would only flicker. */
const PATIENCE_MS = 1_000;

/** Stands in the place of the screens until there is one to show. */
export function SplashLoader() {
  const theme = useTheme();
  const isLong = useLater(PATIENCE_MS);
  return (
    <View style={[styles.screen, { backgroundColor: theme.background }]}>
      {isLong && <Loading />}
    </View>
  );
}

function Loading() {
  const theme = useTheme();
  const { t } = useTranslation();
  const { width, height } = useWindowDimensions();
  const logoSize = Math.min(200, 0.5 * width, 0.26 * height);

  const offset = useSharedValue(0);
  useEffect(() => {
    const easing = Easing.inOut(Easing.cubic);
    offset.set(
      withRepeat(
        withTiming(TRACK - BAR, { duration: ONE_WAY_MS, easing }),
        -1,
        true,
      ),
    );
  }, [offset]);
  const sliding = useAnimatedStyle(() => ({
    transform: [{ translateX: offset.get() }],
  }));

  return (
    <>
      <View role="img" aria-label="Wendral">
        <BrandMark size={logoSize} onDark={isDarkTheme(theme)} />
      </View>
      <LeftToRight
        role="progressbar"
        aria-label={t('misc', 'loading')}
        style={[styles.track, { top: height / 2 + logoSize * 0.38 + 28 }]}
      >
        <Animated.View style={[styles.bar, sliding]}>
          <LinearGradient
            colors={[palette.brand600, palette.brand500]}
            start={{ x: 0, y: 0 }}
            end={{ x: 1, y: 0 }}
            style={styles.bar}
          />
        </Animated.View>
      </LeftToRight>
    </>
  );
}

const styles = StyleSheet.create({
  screen: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  track: {
    position: 'absolute',
    width: TRACK,
    height: 5,
    borderRadius: 3,
    overflow: 'hidden',
    backgroundColor: palette.brand100,
  },
  bar: { width: BAR, height: 5, borderRadius: 3 },
});
