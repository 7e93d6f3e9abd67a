type Point = { x: number; y: number };

declare global {
  /**
   * As a finger does it that is lifted at this time, which counts however late a busy
   * page notices. A tester's own tap makes the page work as well.
   */
  var tapAt: (point: Point, time: number) => void;
}

/** Runs in the page before the application. */
export function letPageTap(): void {
  const TOUCH_MS = 60;
  const wait = (until: number) =>
    new Promise((resolve) => setTimeout(resolve, until - performance.now()));

  globalThis.tapAt = async ({ x, y }, time) => {
    await wait(time - TOUCH_MS);
    const target = document.elementFromPoint(x, y) ?? document.body;
    const place = { clientX: x, clientY: y, pageX: x, pageY: y };
    const finger = new Touch({ identifier: 0, target, ...place });
    const tell = (event: Event) => {
      Object.defineProperty(event, 'timeStamp', { value: time });
      target.dispatchEvent(event);
    };
    const always = { bubbles: true, cancelable: true, composed: true };
    const changed = { ...always, changedTouches: [finger] };
    const down = { touches: [finger], targetTouches: [finger] };
    tell(new TouchEvent('touchstart', { ...changed, ...down }));
    await wait(time);
    tell(new TouchEvent('touchend', changed));
    // A browser's own click comes when all has run that waits for a promise.
    for (let step = 0; step < 100; step += 1) await null;
    tell(new MouseEvent('click', { ...always, ...place, detail: 1 }));
  };
}
