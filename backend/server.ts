import { fileURLToPath } from 'node:url';

import { readCatalog } from './catalog';
import {
  emptyFolder,
  holdFolder,
  openDatabase,
  prepareFolder,
  readSecret,
} from './dataFolder';
import { readMigrations } from './migrations';
import { PhoneCodes } from './phoneCodes';
import { Realtime } from './realtime';
import { Rest } from './rest';
import { SignIn } from './signIn';
import { Tokens } from './tokens';
import { type Handler, listen } from './webServer';

export type BackendOptions = {
  /** Holds everything that the server keeps. */
  folder: string;
  /** 0 takes a free one. */
  port?: number;
  /** Begins anew: what the folder held is deleted. */
  empty?: boolean;
  /** How soon a number may ask for another code. */
  codeWaitSeconds?: number;
  log?: (line: string) => void;
};

export type Backend = { url: string; port: number; stop(): Promise<void> };

const product = fileURLToPath(new URL('../supabase', import.meta.url));

/** Everything that a hosted project offers, on this machine alone. */
export async function startBackend({
  folder,
  port = 0,
  empty = false,
  codeWaitSeconds = 0,
  log = () => undefined,
}: BackendOptions): Promise<Backend> {
  prepareFolder(folder);
  const release = await holdFolder(folder);
  let begin: (handler: Handler) => void = () => undefined;
  const handler = new Promise<Handler>((resolve) => (begin = resolve));
  // Only with folder and port in hand may anything be deleted.
  const web = await listen(port, handler).catch(async (error: unknown) => {
    await release();
    throw error;
  });
  const close = async () => {
    web.server.close();
    web.server.closeAllConnections();
    await release();
  };

  try {
    if (empty) emptyFolder(folder);
    const database = await openDatabase(folder, readMigrations(product));
    const tokens = new Tokens(readSecret(folder));
    const codes = new PhoneCodes(database, codeWaitSeconds, log);
    const signIn = new SignIn(database, tokens, codes);
    const rest = new Rest(database, tokens, await readCatalog(database));
    const realtime = new Realtime(database, tokens, log);
    await realtime.start(web.server);

    const route = async (request: Request): Promise<Response> => {
      const url = new URL(request.url);
      const [, area, ...path] = url.pathname.split('/');
      if (area === 'rest') return rest.answer(request, url);
      if (area === 'auth') return signIn.answer(request, url);
      if (area === 'realtime') return realtime.answer(request, url);
      if (area === 'local' && path[0] === 'codes')
        return new Response(codes.newest(path[1] ?? '') ?? '');
      return Response.json({ message: 'Not found' }, { status: 404 });
    };
    begin(async (request) => {
      try {
        return await route(request);
      } catch (error) {
        log(`${request.method} ${request.url} failed: ${String(error)}`);
        return Response.json({ message: 'Internal error' }, { status: 500 });
      }
    });
    return {
      url: web.url,
      port: web.port,
      async stop() {
        realtime.stop();
        await close();
        await database.close();
      },
    };
  } catch (error) {
    await close();
    throw error;
  }
}
