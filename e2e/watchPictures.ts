declare global {
  /** From the last tap until the wanted pictures can be seen. */
  var picturesShown: Promise<number>;
}

type Wanted = {
  selector: string;
  count: number;
  /** A smaller one is only a preview. */
  minWidth: number;
};

function watch({ selector, count, minWidth }: Wanted): void {
  const areShown = () =>
    [...document.querySelectorAll<HTMLImageElement>(selector)].filter(
      ({ complete, naturalWidth }) => complete && naturalWidth >= minWidth,
    ).length >= count;
  addEventListener(
    'click',
    ({ timeStamp }) => {
      globalThis.picturesShown = new Promise((resolve) => {
        const look = () => {
          if (!areShown()) requestAnimationFrame(look);
          // The next frame begins when these can be seen.
          else
            requestAnimationFrame(() => resolve(performance.now() - timeStamp));
        };
        requestAnimationFrame(look);
      });
    },
    true,
  );
}

/** What runs in the page before the application. */
export const watchPictures = (wanted: Wanted): string =>
  `(${watch})(${JSON.stringify(wanted)})`;
