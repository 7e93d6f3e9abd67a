declare global {
  var longestAnswer: number;
}

type Order = { id: number; name?: string };

/**
 * Runs in the page: notes the longest that the database takes for an answer from
 * now on, in milliseconds.
 */
export function watchDatabase(): void {
  globalThis.longestAnswer = 0;
  const send = Worker.prototype.postMessage as (order: Order) => void;
  Worker.prototype.postMessage = function (this: Worker, order: Order) {
    const since = performance.now();
    const note = ({ data }: MessageEvent<Order>) => {
      if (data.id !== order.id) return;
      this.removeEventListener('message', note);
      const took = performance.now() - since;
      globalThis.longestAnswer = Math.max(globalThis.longestAnswer, took);
    };
    if (order.name === 'query') this.addEventListener('message', note);
    send.call(this, order);
  };
}
