import { useCallback } from 'react';
import type { LayoutChangeEvent, View, ViewProps } from 'react-native';

const listeners = new WeakMap<Element, NonNullable<ViewProps['onLayout']>>();

const observer = new ResizeObserver((changes) => {
  for (const { target } of changes) {
    const { offsetTop, offsetHeight } = target as HTMLElement;
    const layout = { y: offsetTop, height: offsetHeight };
    // A list reads no more of it.
    listeners.get(target)?.({ nativeEvent: { layout } } as LayoutChangeEvent);
  }
});

/**
 * The general way also asks for the place of all that a row stands in, after the next
 * rows have begun: the browser then lays the page out once more.
 */
export function useRowLayout(onLayout: ViewProps['onLayout']) {
  const ref = useCallback(
    (view: View | null) => {
      if (!view || !onLayout) return;
      // In a browser each view is an element.
      const row = view as unknown as Element;
      listeners.set(row, onLayout);
      observer.observe(row);
      return () => observer.unobserve(row);
    },
    [onLayout],
  );
  return { ref };
}
