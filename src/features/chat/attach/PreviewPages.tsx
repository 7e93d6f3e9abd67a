import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';

import type { PickedMedia } from '../../../platform/imagePicker.types';
import { type Paging, usePaging } from '../viewer/usePaging';

type Options = {
  count: number;
  current: number;
  onTurn: (index: number) => void;
  onCancel: () => void;
};

/** One page to an item, as wide as the window. */
export function usePreviewPages({ count, current, onTurn, onCancel }: Options) {
  const page = useWindowDimensions();
  const paging = usePaging({
    page,
    range: { first: 0, last: count - 1 },
    onTurn,
    onLeave: onCancel,
  });
  return {
    paging,
    show(index: number) {
      // What lies between two pages that are far apart isn't drawn.
      if (Math.abs(index - current) > 1) paging.position.set(index);
      paging.turnTo(index);
    },
  };
}

type Props = {
  items: PickedMedia[];
  current: number;
  paging: Paging;
  children: (item: PickedMedia, isCurrent: boolean) => ReactNode;
};

export function PreviewPages({ items, current, paging, children }: Props) {
  const last = useSharedValue(0);
  const swipe = Gesture.Pan()
    .enabled(items.length > 1)
    .activeOffsetX([-8, 8])
    .failOffsetY([-16, 16])
    .onStart(({ translationX }) => {
      last.set(translationX);
      paging.grab();
    })
    .onUpdate(({ translationX }) => {
      if (paging.isLocked.get()) return;
      paging.moveBy(translationX - last.get());
      last.set(translationX);
    })
    .onEnd(({ velocityX }) =>
      paging.letGo(paging.isLocked.get() ? 0 : velocityX),
    );
  return (
    <GestureDetector gesture={swipe} touchAction="none">
      <View style={styles.pages}>
        {items.map((item, place) =>
          Math.abs(place - current) > 1 ? null : (
            <Page key={item.uri} place={place} paging={paging}>
              {children(item, place === current)}
            </Page>
          ),
        )}
      </View>
    </GestureDetector>
  );
}

type PageProps = { place: number; paging: Paging; children: ReactNode };

function Page({ place, paging: { position, step }, children }: PageProps) {
  const placed = useAnimatedStyle(() => ({
    transform: [{ translateX: (place - position.get()) * step }],
  }));
  return (
    <Animated.View style={[StyleSheet.absoluteFill, placed]}>
      {children}
    </Animated.View>
  );
}

const styles = StyleSheet.create({ pages: { flex: 1, overflow: 'hidden' } });
