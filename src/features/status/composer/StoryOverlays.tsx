import { StyleSheet, Text, View } from 'react-native';

import { LeftToRight } from '../../../components/LeftToRight';
import {
  labelLetters,
  labelShadow,
} from '../../../components/photoTools/labelLook';
import { isRtlText } from '../../../messages/textDirection';
import type { StatusOverlay } from '../status';

/** Of the area, in the unit that sizes are given in. */
const UNITS_ACROSS = 400;

/** Points of the screen for one unit of a size. */
export const overlayUnit = (areaWidth: number): number =>
  areaWidth / UNITS_ACROSS;

type Props = { overlays: StatusOverlay[]; width: number; height: number };

/** Words and emoji over a photo, on an area of this size. Takes no touches. */
export function StoryOverlays({ overlays, width, height }: Props) {
  if (overlays.length === 0 || width <= 0 || height <= 0) return null;
  return (
    <LeftToRight style={[styles.area, { width, height }]}>
      {overlays.map(({ type, value, x, y, size, color, rotation }, place) => (
        <View
          key={place}
          // As large as the area and shifted: its middle is the overlay's point
          // whatever the letters measure, and lines break at the area's width.
          style={[
            styles.overlay,
            {
              width,
              height,
              left: (x - 0.5) * width,
              top: (y - 0.5) * height,
              transform: [{ rotate: `${rotation}deg` }],
            },
          ]}
        >
          <Text
            allowFontScaling={false}
            style={[
              labelLetters(size * overlayUnit(width)),
              type === 'text' && labelShadow,
              { color, writingDirection: isRtlText(value) ? 'rtl' : 'ltr' },
            ]}
          >
            {value}
          </Text>
        </View>
      ))}
    </LeftToRight>
  );
}

const styles = StyleSheet.create({
  // What one screen cuts off shows on no other one.
  area: {
    position: 'absolute',
    left: 0,
    top: 0,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  overlay: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
