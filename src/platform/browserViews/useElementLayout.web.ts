import { type RefObject, useLayoutEffect } from 'react';
import type { LayoutChangeEvent, View } from 'react-native';

type OnLayout = (event: LayoutChangeEvent) => void;
export type Host = HTMLElement & Pick<View, 'measure'>;

const listeners = new WeakMap<Element, OnLayout>();
const observed = new WeakSet<Element>();

/** Left and top on the page, whatever has been scrolled. */
function placeOnPage(element: HTMLElement): [left: number, top: number] {
  let left = element.offsetLeft - scrollX;
  let top = element.offsetTop - scrollY;
  let around = element.offsetParent;
  while (around instanceof HTMLElement) {
    left += around.offsetLeft + around.clientLeft - around.scrollLeft;
    top += around.offsetTop + around.clientTop - around.scrollTop;
    around = around.offsetParent;
  }
  return [left, top];
}

function placeInParent(element: HTMLElement): [x: number, y: number] {
  const parent = element.parentElement;
  if (!parent) return [0, 0];
  if (element.offsetParent === parent)
    return [
      element.offsetLeft + parent.clientLeft - parent.scrollLeft,
      element.offsetTop + parent.clientTop - parent.scrollTop,
    ];
  const [left, top] = placeOnPage(element);
  const [parentLeft, parentTop] = placeOnPage(parent);
  return [left - parentLeft, top - parentTop];
}

function layoutOf(target: HTMLElement) {
  const [x, y] = placeInParent(target);
  return {
    x,
    y,
    width: target.offsetWidth,
    height: target.offsetHeight,
    // Hardly anybody asks, and it takes the way up through the whole page.
    get left() {
      return placeOnPage(target)[0];
    },
    get top() {
      return placeOnPage(target)[1];
    },
  };
}

// The page has just been laid out, so that asking for places costs next to nothing.
// Later it could mean to lay it out once more.
const observer = new ResizeObserver((entries) => {
  for (const { target } of entries) {
    const onLayout = listeners.get(target);
    if (onLayout) {
      const layout = layoutOf(target as HTMLElement);
      const event = { nativeEvent: { layout, target }, timeStamp: Date.now() };
      onLayout(event as unknown as LayoutChangeEvent);
    } else {
      observer.unobserve(target);
      observed.delete(target);
    }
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
