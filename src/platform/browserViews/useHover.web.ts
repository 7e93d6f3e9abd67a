/*
 * Tells elements when a mouse or pen comes onto them or leaves, with one pair of listeners for the
 * page. useHover puts an element's handlers into `hovers`; `move` looks for the nearest such
 * element and compares it with `hovered`, of which the page has one at most.
 */
import { type RefObject, useEffect } from 'react';

type Hover = {
  onHoverStart?: ((event: PointerEvent) => void) | null;
  onHoverChange: (isHovered: boolean) => void;
  onHoverEnd?: ((event: PointerEvent) => void) | null;
};

const hovers = new WeakMap<Element, Hover>();
let hovered: Element | null = null;

/** The innermost that listens: what it stands in counts as left. */
function listenerAt(target: EventTarget | null): Element | null {
  let element = target instanceof Element ? target : null;
  while (element && !hovers.has(element)) element = element.parentElement;
  return element;
}

function move(event: PointerEvent, to: EventTarget | null): void {
  // Fingers send these events too, but don't hover.
  if (event.pointerType === 'touch') return;
  const next = listenerAt(to);
  if (next === hovered) return;
  const left = hovered && hovers.get(hovered);
  left?.onHoverEnd?.(event);
  left?.onHoverChange(false);
  hovered = next;
  const entered = next && hovers.get(next);
  entered?.onHoverStart?.(event);
  entered?.onHoverChange(true);
}

// One for the page: there are many pressables, and few are ever met by a mouse.
const options = { capture: true, passive: true };
addEventListener('pointerover', (event) => move(event, event.target), options);
addEventListener(
  'pointerout',
  (event) => {
    // With a related target the pointer went to another element, whose own `pointerover` does the
    // work.
    if (!event.relatedTarget) move(event, null);
  },
  options,
);

export default function useHover(
  host: RefObject<Element | null>,
  config: Hover & { disabled?: boolean | null },
): void {
  const { disabled, onHoverStart, onHoverChange, onHoverEnd } = config;
  useEffect(() => {
    const element = host.current;
    if (!element) return;
    if (disabled) {
      // Disabled while hovered: the state is taken back, but `onHoverEnd` isn't called, as there
      // is no event to give it.
      if (hovered !== element) return;
      hovered = null;
      onHoverChange(false);
      return;
    }
    hovers.set(element, { onHoverStart, onHoverChange, onHoverEnd });
    return () => void hovers.delete(element);
  }, [host, disabled, onHoverStart, onHoverChange, onHoverEnd]);
}
