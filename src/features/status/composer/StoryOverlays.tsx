import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { LeftToRight } from '../../../components/LeftToRight';
import {
  labelLetters,
  labelShadow,
} from '../../../components/photoTools/labelLook';
import { tellsLines } from '../../../components/photoTools/textLines';
import { isRtlText } from '../../../messages/textDirection';
import type { ImageSize } from '../../../platform/imageEditor.types';
import type { StatusOverlay } from '../status';

/** Of the area, in the unit that sizes are given in. */
const UNITS_ACROSS = 400;

/** Points of the screen for one unit of a size. */
export const overlayUnit = (areaWidth: number): number =>
  areaWidth / UNITS_ACROSS;

type OnDrawn = (place: number, size: ImageSize) => void;

type OverlayProps = ImageSize & {
  overlay: StatusOverlay;
  place: number;
  onDrawn: OnDrawn | undefined;
};

const Overlay = memo(function Overlay({
  overlay: { type, value, x, y, size, color, rotation },
  place,
  width,
  height,
  onDrawn,
}: OverlayProps) {
  const letters = labelLetters(size * overlayUnit(width));
  return (
    <View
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
        // Lines break at the same words whether somebody hears of them or not.
        textBreakStrategy="simple"
        {...(onDrawn &&
          tellsLines((lines, longest) =>
            onDrawn(place, {
              width: longest,
              height: lines.length * letters.lineHeight,
            }),
          ))}
        style={[
          letters,
          type === 'text' && labelShadow,
          { color, writingDirection: isRtlText(value) ? 'rtl' : 'ltr' },
        ]}
      >
        {value}
      </Text>
    </View>
  );
});

type Props = ImageSize & {
  overlays: StatusOverlay[];
  /** How much room one takes, by its place in the list. */
  onDrawn?: OnDrawn;
};

/** Words and emoji over a photo, on an area of this size. Takes no touches. */
export function StoryOverlays({ overlays, onDrawn, ...area }: Props) {
  if (area.width <= 0 || area.height <= 0) return null;
  return (
    <LeftToRight style={[styles.area, area]}>
      {overlays.map((overlay, place) => (
        <Overlay
          key={place}
          {...area}
          overlay={overlay}
          place={place}
          onDrawn={onDrawn}
        />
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
