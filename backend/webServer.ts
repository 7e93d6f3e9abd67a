import {
  createServer,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';

import { BackendError } from './errors';

export type Handler = (request: Request) => Promise<Response>;

export type WebServer = { server: Server; url: string };

/** Up to here a body is read before the request is looked at. */
const SMALL_BODY = 1024 * 1024;

/**
 * Takes the port, on this machine only. Requests wait for the handler, so that
 * the port can be taken before anything else is done.
 */
export function listen(
  port: number,
  handler: Promise<Handler>,
): Promise<WebServer> {
  const server = createServer((incoming, outgoing) => {
    answer(incoming, outgoing, handler).catch(() => outgoing.destroy());
  });
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      reject(
        error.code === 'EADDRINUSE'
          ? new BackendError(
              `Port ${port} is taken. End the other program or set BACKEND_PORT to another number.`,
              error,
            )
          : error,
      ),
    );
    server.listen(port, '127.0.0.1', () => {
      const { port: taken } = server.address() as AddressInfo;
      resolve({ server, url: `http://127.0.0.1:${taken}` });
    });
  });
}

async function answer(
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  handler: Promise<Handler>,
): Promise<void> {
  // Pages of any address may use the interface, as they may use the hosted one,
  // but none reads what is meant for the person at this machine.
  if (!incoming.url?.startsWith('/local/')) {
    outgoing.setHeader('access-control-allow-origin', '*');
    outgoing.setHeader('access-control-expose-headers', '*');
  }
  if (incoming.method === 'OPTIONS') {
    // "*" would not cover the authorization header.
    const wanted = incoming.headers['access-control-request-headers'] ?? '*';
    outgoing.writeHead(204, {
      'access-control-allow-methods': 'GET,HEAD,POST,PUT,PATCH,DELETE',
      'access-control-allow-headers': wanted,
      'access-control-max-age': '600',
    });
    outgoing.end();
    return;
  }

  const response = await (await handler)(await readRequest(incoming));
  // Who is cut off while sending may not hear the answer.
  if (!incoming.readableEnded && !incoming.destroyed) {
    incoming.removeAllListeners('data').resume();
    await finished(incoming);
  }
  outgoing.statusCode = response.status;
  outgoing.setHeaders(response.headers);
  if (!response.body) outgoing.end();
  // Only files say their length beforehand.
  else if (response.headers.has('content-length'))
    await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing);
  else outgoing.end(Buffer.from(await response.arrayBuffer()));
}

async function readRequest(incoming: IncomingMessage): Promise<Request> {
  const { method = 'GET', url = '/', headers, rawHeaders } = incoming;
  const pairs: [string, string][] = [];
  for (let at = 0; at < rawHeaders.length; at += 2)
    pairs.push([rawHeaders[at] ?? '', rawHeaders[at + 1] ?? '']);
  return new Request(`http://${headers.host}${url}`, {
    method,
    headers: pairs,
    body:
      method === 'GET' || method === 'HEAD' ? null : await readBody(incoming),
    duplex: 'half',
  } as RequestInit);
}

async function readBody(incoming: IncomingMessage): Promise<BodyInit> {
  const length = Number(incoming.headers['content-length'] ?? Infinity);
  if (length > SMALL_BODY)
    return Readable.toWeb(incoming) as unknown as BodyInit;
  const pieces: Buffer[] = [];
  for await (const piece of incoming) pieces.push(piece as Buffer);
  return Buffer.concat(pieces);
}
