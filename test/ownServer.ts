import { afterAll } from 'vitest';

import type { BackendOptions } from '../backend/server';
import { startTemporaryServer } from './temporaryServer';

type Server = Awaited<ReturnType<typeof startTemporaryServer>>;

const servers: Server[] = [];
// Here, as a test that runs already can't ask for it any more.
afterAll(() => Promise.all(servers.map((server) => server.stop())));

/** A server of the test's own, whose database it may look into. */
export async function ownServer(
  options: Pick<BackendOptions, 'signIn' | 'channelLimits'> = {},
): Promise<Server> {
  const server = await startTemporaryServer(options);
  servers.push(server);
  return server;
}
