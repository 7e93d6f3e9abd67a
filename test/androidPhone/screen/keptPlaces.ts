import type { View } from './views';

type Kept = { minIndexForVisible: number } | undefined;

/**
 * To call before views are laid out anew, for the lists that keep their place then. One
 * scrolls as far as its rows have moved, if it is long enough, and back to its newest.
 * Only then does it tell anything.
 */
export const keptPlaces = (views: View[]) =>
  views.flatMap((list) => {
    // As it was told before these changes.
    const { props, children } = list.identity.shown ?? list;
    const kept = props.maintainVisibleContentPosition as Kept;
    const [content] = children;
    const row = kept && content?.children[kept.minIndexForVisible]?.identity;
    const before = row?.frame;
    if (!before) return [];
    const scrolls = () => {
      const contentSize = content?.identity.frame;
      const layoutMeasurement = list.identity.frame;
      if (!row.frame || !contentSize || !layoutMeasurement) return [];
      const moved = Math.min(
        row.frame.y - before.y,
        contentSize.height - layoutMeasurement.height,
      );
      if (moved <= 0) return [];
      return [moved, 0].map((y) => ({
        contentOffset: { x: 0, y },
        contentSize,
        layoutMeasurement,
        zoomScale: 1,
      }));
    };
    return [{ list, scrolls }];
  });
