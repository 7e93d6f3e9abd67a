declare global {
  var shownAt: number | undefined;
}

/** Runs in the page before the application: notes when this can first be seen. */
export function noteFirstSight(selector: string): void {
  const look = () => {
    const isShown = document.querySelector(selector)?.checkVisibility();
    // The next frame begins when this one can be seen.
    requestAnimationFrame(
      isShown ? () => (globalThis.shownAt = performance.now()) : look,
    );
  };
  look();
}
