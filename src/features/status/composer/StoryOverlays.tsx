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

/** The size is in that unit, too. */
type OnDrawn = (place: number, size: ImageSize) => void;

type OverlayProps = {
  overlay: StatusOverlay;
  place: number;
  areaHeight: number;
  onDrawn: OnDrawn | undefined;
};

const Overlay = memo(function Overlay({
  overlay: { type, value, x, y, size, color, rotation },
  place,
  areaHeight,
  onDrawn,
}: OverlayProps) {
  const letters = labelLetters(size);
  return (
    <View
      // As large as the area and shifted: its middle is the overlay's point
      // whatever the letters measure, and lines break at the area's width.
      style={[
        styles.overlay,
        {
          height: areaHeight,
          left: (x - 0.5) * UNITS_ACROSS,
          top: (y - 0.5) * areaHeight,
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
  const scale = overlayUnit(area.width);
  return (
    <LeftToRight style={[styles.area, area]}>
      {/* Letters are rounded at each size: enlarged, lines break alike everywhere. */}
      <View style={[styles.units, { transform: [{ scale }] }]}>
        {overlays.map((overlay, place) => (
          <Overlay
            key={place}
            overlay={overlay}
            place={place}
            areaHeight={area.height / scale}
            onDrawn={onDrawn}
          />
        ))}
      </View>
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
  units: { width: UNITS_ACROSS, transformOrigin: 'top left' },
  overlay: {
    position: 'absolute',
    width: UNITS_ACROSS,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
