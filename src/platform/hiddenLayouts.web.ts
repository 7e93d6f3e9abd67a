/**
 * A browser tells of every view below a screen that another one covers: it has
 * no size now. On a phone such views keep theirs, and lists go by it: one that
 * believes its rows to be without height draws all of them.
 */
const { ResizeObserver } = window;

window.ResizeObserver = class extends ResizeObserver {
  constructor(callback: ResizeObserverCallback) {
    super((entries, observer) => {
      const shown = entries.filter(
        ({ target }) => target.getClientRects().length > 0,
      );
      if (shown.length > 0) callback(shown, observer);
    });
  }
};
