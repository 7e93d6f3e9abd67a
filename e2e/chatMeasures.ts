type Counts = {
  /** Texts of messages whose rows were drawn anew. */
  redrawn: string[];
  /** How long each frame took. */
  frameMs: number[];
  /** For each frame, which part of the chat's height showed messages. */
  covered: number[];
  /** From pressing a key until its letter stands in the field. */
  keyMs: number[];
};

type Way = { ms: number; stoodMs: number };

type Measures = {
  /** From the last tap until the messages of a chat, and their pictures, could be seen. */
  opened: () => Promise<number>;
  /** From the last tap until the sound that it began has moved on. */
  heard: () => Promise<number>;
  /** `framesOnly`: looks at nothing else, as that takes time as well. */
  start: (options?: { framesOnly: boolean }) => void;
  stop: () => Counts;
  /**
   * From now until the messages have moved this far: how long it took, and how long
   * they stood at the end of their list at most.
   */
  moved: (way: number) => Promise<Way>;
  /** The height of all that was read, and where a message in view stands. */
  place: () => { height: number; top: number };
};

declare global {
  var measures: Measures;
}

type Fiber = {
  flags: number;
  alternate: Fiber | null;
  child: Fiber | null;
  sibling: Fiber | null;
  memoizedProps: { message?: { content: string }; onReply?: object } | null;
};

/** Runs in the page before the application: watches what it draws. */
export function watchChat(): void {
  const none = (): Counts => ({
    redrawn: [],
    frameMs: [],
    covered: [],
    keyMs: [],
  });
  const counts = none();
  let isCounting = false;
  let isWatching = false;

  /** React marks what did work, and leaves untouched branches as they were. */
  const DID_WORK = 1;
  function visit(fiber: Fiber): void {
    const { alternate, memoizedProps, flags } = fiber;
    // Only a row has both.
    const message = memoizedProps?.onReply && memoizedProps.message;
    if (alternate && message && flags & DID_WORK)
      counts.redrawn.push(message.content);
    if (alternate?.child === fiber.child) return;
    for (let next = fiber.child; next; next = next.sibling) visit(next);
  }
  Reflect.set(globalThis, '__REACT_DEVTOOLS_GLOBAL_HOOK__', {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberUnmount: () => undefined,
    onPostCommitFiberRoot: () => undefined,
    onCommitFiberRoot: (_: number, root: { current: Fiber }) => {
      if (isCounting) visit(root.current);
    },
  });

  const rows = () => [...document.querySelectorAll('[data-testid=message]')];
  const listOf = (row: Element | undefined) => {
    let list = row?.parentElement;
    while (list && list.scrollHeight <= list.clientHeight + 1)
      list = list.parentElement;
    return list;
  };
  function coveredPart(): number {
    const all = rows();
    if (all.length === 0) return 0;
    const list = listOf(all[0]) ?? document.documentElement;
    const view = list.getBoundingClientRect();
    const heights = all.map((row) => {
      const { top, bottom } = row.getBoundingClientRect();
      return Math.min(bottom, view.bottom) - Math.max(top, view.top);
    });
    const covered = heights.filter((height) => height > 0);
    return covered.reduce((sum, height) => sum + height, 0) / view.height;
  }

  const isDrawn = (picture: HTMLImageElement) =>
    picture.complete && picture.naturalWidth > 0;
  /** At least their previews. */
  const hasPictures = () =>
    rows().every((row) => {
      const pictures = [...row.querySelectorAll('img')];
      return pictures.length === 0 || pictures.some(isDrawn);
    });

  let heard = Promise.resolve(0);
  let noteSound = () => {};
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    const look = () =>
      this.currentTime > 0 ? noteSound() : void setTimeout(look, 1);
    look();
    return play.call(this);
  };

  let opened = Promise.resolve(0);
  addEventListener(
    'click',
    ({ timeStamp }) => {
      heard = new Promise((resolve) => {
        noteSound = () => resolve(performance.now() - timeStamp);
      });
      opened = new Promise((resolve) => {
        const look = () => {
          if (coveredPart() < 0.5 || !hasPictures())
            requestAnimationFrame(look);
          // The next frame begins when this one can be seen.
          else
            requestAnimationFrame(() => resolve(performance.now() - timeStamp));
        };
        requestAnimationFrame(look);
      });
    },
    true,
  );

  addEventListener(
    'keydown',
    () => {
      const since = performance.now();
      addEventListener(
        'input',
        () =>
          queueMicrotask(() => {
            // Asking for a measure makes the browser lay the page out.
            void document.body.offsetHeight;
            counts.keyMs.push(performance.now() - since);
          }),
        { once: true },
      );
    },
    true,
  );

  function watchFrames(before: number): void {
    requestAnimationFrame((now) => {
      if (!isWatching) return;
      counts.frameMs.push(now - before);
      if (isCounting) counts.covered.push(coveredPart());
      watchFrames(now);
    });
  }

  globalThis.measures = {
    opened: () => opened,
    heard: () => heard,
    start({ framesOnly } = { framesOnly: false }) {
      Object.assign(counts, none());
      isWatching = true;
      isCounting = !framesOnly;
      requestAnimationFrame(watchFrames);
    },
    stop() {
      isWatching = isCounting = false;
      return counts;
    },
    moved(way) {
      const list = listOf(rows()[0]);
      if (!list) throw new Error('There is nothing to scroll');
      const goal = list.scrollTop + way;
      const since = performance.now();
      let movedAt = since;
      let stoodMs = 0;
      return new Promise((resolve) => {
        requestAnimationFrame(function look(now) {
          const { scrollTop, scrollHeight, clientHeight } = list;
          if (scrollTop < scrollHeight - clientHeight - 1) movedAt = now;
          stoodMs = Math.max(stoodMs, now - movedAt);
          if (scrollTop < goal) requestAnimationFrame(look);
          else resolve({ ms: now - since, stoodMs });
        });
      });
    },
    place() {
      const inView = rows().find(
        (row) => row.getBoundingClientRect().top > innerHeight / 3,
      );
      return {
        height: listOf(inView)?.scrollHeight ?? 0,
        top: inView?.getBoundingClientRect().top ?? 0,
      };
    },
  };
}
