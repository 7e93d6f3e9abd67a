import { memo } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import Svg, { Path } from 'react-native-svg';

import type { Fit } from '../../../components/cropFrame';
import type { ImageSize } from '../../../platform/imageEditor.types';
import type { PhotoStroke } from '../../../platform/photoPainter.types';

/** Where the photo lies. */
export const boxOf = ({ x, y, w, h }: Fit): ViewStyle => ({
  position: 'absolute',
  left: x,
  top: y,
  width: w,
  height: h,
});

type Props = { strokes: PhotoStroke[]; sheet: ImageSize };

/** Fills the photo. Drawn anew only for strokes of its own. */
export const Strokes = memo(function Strokes({ strokes, sheet }: Props) {
  return (
    <Svg
      aria-hidden
      viewBox={`0 0 ${sheet.width} ${sheet.height}`}
      width="100%"
      height="100%"
      style={styles.sheet}
    >
      {strokes.map(({ d, color, width }, place) => (
        <Path
          key={place}
          d={d}
          stroke={color}
          strokeWidth={width}
          strokeLinecap="round"
          strokeLinejoin="round"
          fill="none"
        />
      ))}
    </Svg>
  );
});

const styles = StyleSheet.create({
  sheet: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
});
