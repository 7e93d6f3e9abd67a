import { isPageLeaving } from './pageLeave';
import type { Transport } from './transport.types';

/** Phone and browser bring both along. */
export const transport: Transport = {
  fetch: (input, init) =>
    fetch(input, isPageLeaving() ? { ...init, keepalive: true } : init),
  WebSocket,
};
