import { type RefObject, useLayoutEffect } from 'react';
import type { LayoutChangeEvent, View } from 'react-native';

type OnLayout = (event: LayoutChangeEvent) => void;
type Host = Element & Pick<View, 'measure'>;

const listeners = new WeakMap<Element, OnLayout>();
const observed = new WeakSet<Element>();

function tell(target: Host): void {
  target.measure((x, y, width, height, left, top) => {
    const layout = { x, y, width, height, left, top };
    const event = { nativeEvent: { layout, target }, timeStamp: Date.now() };
    listeners.get(target)?.(event as unknown as LayoutChangeEvent);
  });
}

const observer = new ResizeObserver((entries) => {
  for (const { target } of entries)
    if (listeners.has(target)) tell(target as Host);
    else {
      observer.unobserve(target);
      observed.delete(target);
    }
});

/** Does next to nothing for a view whose place nobody asks for. */
export default function useElementLayout(
  host: RefObject<Host | null>,
  onLayout: OnLayout | undefined,
): void {
  useLayoutEffect(() => {
    const element = host.current;
    if (!element || !onLayout) return;
    listeners.set(element, onLayout);
    if (!observed.has(element)) observer.observe(element);
    observed.add(element);
    return () => void listeners.delete(element);
  }, [host, onLayout]);
}
