import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { readCatalog } from './catalog';
import {
  emptyFolder,
  holdFolder,
  openDatabase,
  prepareFolder,
  readSecret,
} from './dataFolder';
import type { Database } from './database';
import { Functions } from './functions';
import { Jobs } from './jobs';
import { readMigrations } from './migrations';
import { PhoneCodes } from './phoneCodes';
import { PushRelay } from './pushRelay';
import { Realtime } from './realtime';
import { Rest } from './rest';
import { SignIn } from './signIn';
import { sql } from './sql';
import { Storage } from './storage';
import { Tokens } from './tokens';
import { Users } from './users';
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

export type Backend = {
  url: string;
  port: number;
  /** For tests that look behind what clients may see. */
  database: Database;
  stop(): Promise<void>;
};

const YEAR = 365 * 24 * 3600;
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
    const signIn = new SignIn(new Users(database), tokens, codes);
    const rest = new Rest(database, tokens, await readCatalog(database));
    const realtime = new Realtime(database, tokens, log);
    await realtime.start(web.server);
    const storage = new Storage(database, tokens, join(folder, 'files'));
    await storage.start();
    const pushRelay = new PushRelay();
    const serviceKey = tokens.sign({ role: 'service_role' }, YEAR);
    const functions = new Functions(join(product, 'functions'), {
      SUPABASE_URL: web.url,
      SUPABASE_ANON_KEY: 'sb_publishable_local',
      SUPABASE_SERVICE_ROLE_KEY: serviceKey,
      PUSH_RELAY_URL: web.url,
    });
    // Where jobs look up how to reach the functions.
    await database.run(sql`
      insert into vault.secrets (name, secret)
      values ('project_url', ${web.url}), ('service_role_key', ${serviceKey})
      on conflict (name) do update set secret = excluded.secret`);
    const jobs = new Jobs(database, web.url, log);
    await jobs.start();

    const route = async (request: Request): Promise<Response> => {
      const url = new URL(request.url);
      const [, area, what, which = ''] = url.pathname.split('/');
      switch (area) {
        case 'rest':
          return rest.answer(request, url);
        case 'auth':
          return signIn.answer(request, url);
        case 'storage':
          return storage.answer(request, url);
        case 'realtime':
          return realtime.answer(request, url);
        case 'functions':
          return functions.answer(request, url);
        case '--':
          return pushRelay.send(request);
      }
      // A page elsewhere could give its own name to this machine's address.
      const isLocal = ['127.0.0.1', 'localhost'].includes(url.hostname);
      switch (area === 'local' && isLocal ? what : undefined) {
        case 'codes':
          return new Response(codes.newest(which) ?? '');
        case 'pushes':
          return pushRelay.answer(request);
        case 'jobs':
          return jobs.answer(decodeURIComponent(which));
        case 'dump':
          return new Response(await database.dump());
        default:
          return Response.json({ message: 'Not found' }, { status: 404 });
      }
    };
    begin(async (request) => {
      try {
        return await route(request);
      } catch (error) {
        const { pathname } = new URL(request.url);
        log(`${request.method} ${pathname} failed: ${String(error)}`);
        return Response.json({ message: 'Internal error' }, { status: 500 });
      }
    });
    return {
      url: web.url,
      port: web.port,
      database,
      async stop() {
        jobs.stop();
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
