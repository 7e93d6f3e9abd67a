/** How requests leave the phone. */
export interface Transport {
  fetch: typeof fetch;
  WebSocket: typeof WebSocket;
}
