import type { Server } from 'node:http';

import { serve } from '@hono/node-server';

import { BackendError } from './errors';

export type Handler = (request: Request) => Promise<Response>;

export type WebServer = { server: Server; url: string; port: number };

/**
 * Takes the port, on this machine only. Requests wait for the handler, so that
 * the port can be taken before anything else is done.
 */
export function listen(
  port: number,
  handler: Promise<Handler>,
): Promise<WebServer> {
  return new Promise((resolve, reject) => {
    const server = serve(
      {
        hostname: '127.0.0.1',
        port,
        fetch: async (request: Request) =>
          request.method === 'OPTIONS'
            ? openToPages(new Response(null, { status: 204 }), request)
            : openToPages(await (await handler)(request)),
      },
      (address) =>
        resolve({
          server,
          port: address.port,
          url: `http://127.0.0.1:${address.port}`,
        }),
    ) as Server;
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
  });
}

/** Lets pages of any address use the interface, as the hosted one does. */
function openToPages(response: Response, preflight?: Request): Response {
  const { headers } = response;
  headers.set('access-control-allow-origin', '*');
  headers.set('access-control-expose-headers', '*');
  if (!preflight) return response;
  headers.set('access-control-allow-methods', 'GET,HEAD,POST,PUT,PATCH,DELETE');
  headers.set(
    'access-control-allow-headers',
    // "*" would not cover the authorization header.
    preflight.headers.get('access-control-request-headers') ?? '*',
  );
  headers.set('access-control-max-age', '600');
  return response;
}
