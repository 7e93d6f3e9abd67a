import WebSocketClient from 'ws';

import { leaveMemory, phone } from './phone.node';
import type { Transport } from './transport.types';

export const transport: Transport = {
  async fetch(input, init) {
    await leaveMemory();
    const answer = await (phone.fetch ?? fetch)(input, init);
    await leaveMemory();
    return answer;
  },
  // Node 20 has none of its own; this one speaks the same interface.
  WebSocket:
    phone.WebSocket ?? (WebSocketClient as unknown as typeof WebSocket),
};
