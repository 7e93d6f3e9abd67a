import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

import { build } from 'esbuild';
import WebSocket from 'ws';

type Handler = (request: Request) => Response | Promise<Response>;

/** Runs the server functions, each loaded when it is first called. */
export class Functions {
  private readonly handlers = new Map<string, Promise<Handler>>();

  constructor(
    private readonly folder: string,
    private readonly settings: Record<string, string>,
  ) {}

  async answer(request: Request, url: URL): Promise<Response> {
    const name = url.pathname.split('/')[3] ?? '';
    const path = join(this.folder, name, 'index.ts');
    if (!/^[a-z][\w-]*$/.test(name) || !existsSync(path))
      return Response.json(
        { code: 'NOT_FOUND', message: 'Requested function was not found' },
        { status: 404 },
      );
    const handler = this.handlers.get(name) ?? this.load(path);
    this.handlers.set(name, handler);
    return (await handler)(request);
  }

  /** Gives the function what the hosted runtime has besides web standards. */
  private async load(path: string): Promise<Handler> {
    const { outputFiles } = await build({
      entryPoints: [path],
      bundle: true,
      packages: 'external',
      format: 'cjs',
      platform: 'node',
      sourcemap: 'inline',
      write: false,
      logLevel: 'silent',
    });
    let served: Handler | undefined;
    const runtime = {
      env: { get: (key: string) => this.settings[key] ?? process.env[key] },
      serve: (handler: Handler) => (served = handler),
    };
    const code = outputFiles[0]?.text ?? '';
    // The client library asks for one; Node 20 has none of its own.
    globalThis.WebSocket ??=
      WebSocket as unknown as typeof globalThis.WebSocket;
    new Function('require', 'Deno', code)(createRequire(path), runtime);
    if (!served) throw new Error(`${path} serves nothing`);
    return served;
  }
}
