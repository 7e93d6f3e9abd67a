import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import { scheduleOnRN } from 'react-native-worklets';

import type { Fit } from '../../../components/cropFrame';
import { useStableCallback } from '../../../components/useStableCallback';
import type { ImageSize } from '../../../platform/imageEditor.types';
import type { PhotoStroke } from '../../../platform/photoPainter.types';
import { beginStroke, type StrokeInProgress } from './strokePath';
import { boxOf, Strokes } from './Strokes';

type Props = {
  fit: Fit;
  sheet: ImageSize;
  color: string;
  width: number;
  onTouch: (isTouching: boolean) => void;
  onStroke: (stroke: PhotoStroke) => void;
};

type Finger = { x: number; y: number };

/** Lies over the photo while one draws. Only the line in hand changes with it. */
export function Pen({ fit, sheet, color, width, onTouch, onStroke }: Props) {
  const stroke = useRef<StrokeInProgress>(null);
  const frame = useRef(0);
  const [shown, setShown] = useState('');
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  const onSheet = ({ x, y }: Finger) => {
    const unit = sheet.width / fit.w;
    return { x: (x - fit.x) * unit, y: (y - fit.y) * unit };
  };
  function show(): void {
    frame.current = 0;
    setShown(stroke.current?.path() ?? '');
  }
  const begin = useStableCallback((finger: Finger) => {
    stroke.current = beginStroke(onSheet(finger));
    onTouch(true);
  });
  const goOn = useStableCallback((finger: Finger) => {
    stroke.current?.moveTo(onSheet(finger));
    frame.current ||= requestAnimationFrame(show);
  });
  const end = useStableCallback(() => {
    const d = stroke.current?.path();
    stroke.current = null;
    cancelAnimationFrame(frame.current);
    show();
    if (d) onStroke({ d, color, width });
    onTouch(false);
  });
  const draw = useMemo(
    () =>
      // Told one by one: the script's own events leave places out when it is busy.
      Gesture.Pan()
        .minDistance(0)
        .onBegin(({ x, y }) => scheduleOnRN(begin, { x, y }))
        .onStart(({ x, y }) => scheduleOnRN(goOn, { x, y }))
        .onUpdate(({ x, y }) => scheduleOnRN(goOn, { x, y }))
        .onFinalize(() => scheduleOnRN(end)),
    [begin, goOn, end],
  );

  return (
    <GestureDetector gesture={draw} touchAction="none">
      <View style={StyleSheet.absoluteFill}>
        <View style={[boxOf(fit), styles.photo]}>
          {shown !== '' && (
            <Strokes strokes={[{ d: shown, color, width }]} sheet={sheet} />
          )}
        </View>
      </View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ photo: { overflow: 'hidden' } });
