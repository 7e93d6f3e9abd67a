import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** `hangs`: what is sent goes out and nothing ever comes back. */
type State = 'works' | 'is cut' | 'hangs';

/** A way to the server that can be disturbed, also for what is open already. */
export async function openLine(to: string) {
  const { hostname, port } = new URL(to);
  const sockets = new Set<Socket>();
  let state: State = 'works';

  function hold(socket: Socket): Socket {
    sockets.add(socket);
    return socket
      .on('error', () => socket.destroy())
      .on('close', () => sockets.delete(socket));
  }
  function cut() {
    for (const socket of sockets) socket.destroy();
  }
  const server = createServer((socket) => {
    hold(socket);
    if (state === 'is cut') socket.destroy();
    if (state !== 'works') return;
    const onward = hold(connect(Number(port), hostname));
    socket.pipe(onward).pipe(socket);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    set(next: State) {
      state = next;
      cut();
    },
    close() {
      cut();
      server.close();
    },
  };
}
