/**
 * How far from its place in the layout something is drawn. It moves while the
 * field rises, and nobody may take that for rows that make room.
 */
export function shiftOf(element: HTMLElement): number {
  let top = 0;
  let part: Element | null = element;
  while (part instanceof HTMLElement) {
    top += part.offsetTop;
    part = part.offsetParent;
  }
  return element.getBoundingClientRect().top - top;
}
