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
import { isWelcome } from './visitors.mjs';

export type Handler = (request: Request) => Promise<Response>;

export type WebServer = { server: Server; url: string };

/** Up to here a file is read before the request is looked at. */
const SMALL_FILE = 1024 * 1024;
/** For all else: once read, it takes many times its size in memory. */
const LARGEST_BODY = 32 * 1024 * 1024;

/** A request that can't be read, and what its sender hears. */
class BadRequest extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/**
 * Takes the port, on this machine only. Requests wait for the handler, so that
 * the port can be taken before anything else is done.
 */
export function listen(
  port: number,
  handler: Promise<Handler>,
): Promise<WebServer> {
  // Whoever asks closes the connection. Closed here while a request is on its way
  // from a busy phone, it would take that along.
  const server = createServer({ keepAliveTimeout: 0 }, (incoming, outgoing) => {
    answer(incoming, outgoing, handler).catch((error: unknown) => {
      if (outgoing.headersSent || !(error instanceof BadRequest))
        outgoing.destroy();
      else outgoing.writeHead(error.status).end(error.message);
    });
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
  if (!isWelcome(incoming.headers))
    throw new BadRequest(403, 'Only pages of this machine are answered.');
  // They may use the interface, as they may use the hosted one, but none reads
  // what is meant for the person at this machine.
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
  else if (isStream(response.headers))
    await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing);
  else outgoing.end(Buffer.from(await response.arrayBuffer()));
}

/** Only files say their length beforehand, and events come one by one. */
const isStream = (headers: Headers): boolean =>
  headers.has('content-length') ||
  headers.get('content-type') === 'text/event-stream';

async function readRequest(incoming: IncomingMessage): Promise<Request> {
  const { method = 'GET', url = '/', headers, rawHeaders } = incoming;
  const pairs: [string, string][] = [];
  for (let at = 0; at < rawHeaders.length; at += 2)
    pairs.push([rawHeaders[at] ?? '', rawHeaders[at + 1] ?? '']);
  const body =
    method === 'GET' || method === 'HEAD' ? null : await readBody(incoming);
  try {
    return new Request(`http://${headers.host}${url}`, {
      method,
      headers: pairs,
      body,
      duplex: 'half',
    } as RequestInit);
  } catch {
    throw new BadRequest(400, 'This is no request.');
  }
}

async function readBody(incoming: IncomingMessage): Promise<BodyInit> {
  const length = Number(incoming.headers['content-length'] ?? Infinity);
  const isUpload =
    incoming.method !== 'DELETE' &&
    /^\/storage\/v1\/object\/(?!list\/|sign\/)/.test(incoming.url ?? '');
  if (isUpload && length > SMALL_FILE)
    return Readable.toWeb(incoming) as unknown as BodyInit;
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of incoming as AsyncIterable<Buffer>) {
    size += piece.length;
    // The rest is heard out: who is still sending hears no refusal.
    if (size <= LARGEST_BODY) pieces.push(piece);
  }
  if (size <= LARGEST_BODY) return Buffer.concat(pieces);
  throw new BadRequest(413, 'This is too much at once.');
}
