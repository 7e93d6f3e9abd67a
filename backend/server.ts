import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { type ChannelLimits, NO_LIMITS } from './channelLimits';
import {
  emptyFolder,
  holdFolder,
  openDatabase,
  prepareFolder,
  readSecret,
} from './dataFolder';
import type { Database } from './database';
import { readMigrations } from './migrations';
import { startServices } from './services';
import { readSignInSettings, type SignInSettings } from './signInSettings';
import { Tokens } from './tokens';
import { type Handler, listen } from './webServer';

export type BackendOptions = {
  /** Holds everything that the server keeps. */
  folder: string;
  /** 0 takes a free one. */
  port?: number;
  /** Begins anew: what the folder held is deleted. */
  empty?: boolean;
  /** What differs from the settings of a hosted project. */
  signIn?: Partial<SignInSettings>;
  /** The hosted service's, for tests of what happens at them. Otherwise none. */
  channelLimits?: ChannelLimits;
  /** Off: jobs that are due less than every minute run only when they are asked for. */
  rareJobs?: boolean;
  log?: (line: string) => void;
};

export type Backend = {
  url: string;
  /** For tests that look behind what clients may see. */
  database: Database;
  stop(): Promise<void>;
};

const product = fileURLToPath(new URL('../supabase', import.meta.url));

/** Everything that a hosted project offers, on this machine alone. */
export async function startBackend({
  folder,
  port = 0,
  empty = false,
  signIn,
  channelLimits = NO_LIMITS,
  rareJobs = true,
  log = () => undefined,
}: BackendOptions): Promise<Backend> {
  // What has been opened so far, to be closed in the opposite order.
  const closing: (() => unknown)[] = [];
  const stop = async () => {
    while (closing.length > 0) await closing.pop()?.();
  };
  try {
    prepareFolder(folder);
    closing.push(await holdFolder(folder));
    let begin: (handler: Handler) => void = () => undefined;
    const handler = new Promise<Handler>((resolve) => (begin = resolve));
    const web = await listen(port, handler);
    const closeWeb = () => {
      web.server.close();
      web.server.closeAllConnections();
    };
    closing.push(closeWeb);

    // Only with folder and port in hand may anything be deleted.
    if (empty) emptyFolder(folder);
    const tokens = new Tokens(readSecret(folder));
    const config = readFileSync(join(product, 'config.toml'), 'utf8');
    const database = await openDatabase(folder, readMigrations(product), log);
    closing.push(() => database.close());
    const services = await startServices({
      database,
      tokens,
      web,
      filesFolder: join(folder, 'files'),
      functionsFolder: join(product, 'functions'),
      signIn: { ...readSignInSettings(config), ...signIn },
      channelLimits,
      rareJobs,
      log,
    });
    closing.push(() => services.stop());
    // Nobody may ask any more once the services end.
    closing.push(closeWeb);
    begin(services.handler);
    return { url: web.url, database, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
