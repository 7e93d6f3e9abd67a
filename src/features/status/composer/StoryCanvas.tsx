import { Keyboard, Pressable as Ground, StyleSheet, View } from 'react-native';

import { LeftToRight } from '../../../components/LeftToRight';
import { OverlayHandle } from './OverlayHandle';
import { StoryOverlays } from './StoryOverlays';
import type { Area, Overlays } from './useOverlays';

type Props = { area: Area; on: Overlays; children: React.ReactNode };

/** The photo, and what lies on it. Left stays left in every language. */
export function StoryCanvas({ area, on, children }: Props) {
  const { x: left, y: top, width, height } = area;
  const placed = [styles.area, { left, top, width, height }];
  return (
    <LeftToRight style={StyleSheet.absoluteFill}>
      <View style={placed}>{children}</View>
      <Ground
        aria-hidden
        tabIndex={-1}
        onPress={() => {
          on.setTouched(null);
          Keyboard.dismiss();
        }}
        style={[StyleSheet.absoluteFill, styles.ground]}
      />
      <View style={placed}>
        {/* The handles say what it says. */}
        <View aria-hidden style={styles.drawn}>
          <StoryOverlays
            overlays={on.overlays}
            width={width}
            height={height}
            onDrawn={on.noteDrawn}
          />
        </View>
        {on.handles.map((handle, at) => (
          <OverlayHandle
            key={at}
            handle={handle}
            value={on.overlays[at]?.value ?? ''}
            onTouch={() => on.setTouched(at)}
            onNudge={(by) => on.nudge(at, by)}
          />
        ))}
      </View>
    </LeftToRight>
  );
}

const styles = StyleSheet.create({
  area: { position: 'absolute', pointerEvents: 'box-none' },
  ground: { cursor: 'auto' },
  drawn: { pointerEvents: 'none' },
});
