/** How far the server's clock is ahead of this phone's lies between the two. */
let ahead: { least: number; most: number } | null = null;

/**
 * Learns the server's clock from an answer: the server wrote the time between
 * the request and the answer. `precisionMs`: what the time leaves out.
 */
export function noteServerTime(
  serverTime: string,
  sentAtMs: number,
  receivedAtMs: number,
  precisionMs = 0,
): void {
  const time = Date.parse(serverTime);
  if (Number.isNaN(time) || receivedAtMs < sentAtMs) return;
  const heard = {
    least: time - receivedAtMs,
    most: time + precisionMs - sentAtMs,
  };
  const both = ahead && {
    least: Math.max(ahead.least, heard.least),
    most: Math.min(ahead.most, heard.most),
  };
  // Answers that contradict each other mean that the phone's clock was set.
  ahead = both && both.least <= both.most ? both : heard;
}

/** False until the server has answered once since the application started. */
export const knowsServerTime = () => ahead !== null;

/** Now by the server's clock, as well as this phone knows it. */
export function serverNow(): Date {
  return new Date(Date.now() + (ahead ? (ahead.least + ahead.most) / 2 : 0));
}

/** As its rows have it. */
export const serverTimeAgo = (ms: number): string =>
  new Date(serverNow().getTime() - ms).toISOString();
