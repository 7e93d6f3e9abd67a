import WebSocketClient from 'ws';

import type { Native } from '../runtime';

type Emit = (event: string, value: object) => void;
type Options = { headers?: Record<string, string> };

/** Android's WebSocketModule. The sockets end with the phone. */
export function webSocketModule(
  emit: Emit,
  atEnd: (() => void)[],
): Record<string, Native> {
  const sockets = new Map<number, WebSocketClient>();
  atEnd.push(() => {
    for (const socket of sockets.values()) {
      socket.removeAllListeners();
      socket.on('error', () => undefined);
      socket.terminate();
    }
  });

  return {
    connect(
      url: string,
      protocols: string[] | null,
      { headers }: Options,
      id: number,
    ) {
      const socket = new WebSocketClient(url, [...(protocols ?? [])], {
        headers: { ...headers },
      });
      sockets.set(id, socket);
      socket.on('open', () =>
        emit('websocketOpen', { id, protocol: socket.protocol }),
      );
      socket.on('message', (data: Buffer, isBinary) =>
        emit('websocketMessage', {
          id,
          type: isBinary ? 'binary' : 'text',
          data: data.toString(isBinary ? 'base64' : 'utf8'),
        }),
      );
      socket.on('close', (code, reason) => {
        sockets.delete(id);
        emit('websocketClosed', { id, code, reason: String(reason) });
      });
      socket.on('error', ({ message }) =>
        emit('websocketFailed', { id, message }),
      );
    },
    send: (text: string, id: number) => sockets.get(id)?.send(text),
    sendBinary: (base64: string, id: number) =>
      sockets.get(id)?.send(Buffer.from(base64, 'base64')),
    ping: (id: number) => sockets.get(id)?.ping(),
    close: (code: number, reason: string, id: number) =>
      sockets.get(id)?.close(code, reason),
  };
}
