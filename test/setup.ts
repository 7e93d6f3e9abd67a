import { rmSync } from 'node:fs';
import Module from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, vi } from 'vitest';

import { patience } from './patience.mts';

// Many files share a process: each begins with modules of its own, and what it
// has changed for all is put back below.
vi.resetModules();

// For tests that need no phone of their own.
const folder = join(tmpdir(), `phone-${process.pid}`);
globalThis.phone = { folder, backendUrl: '' };

// Packages in CommonJS ask for react-native themselves, past the alias.
type Resolve = (id: string, ...rest: unknown[]) => string;
const loader = Module as unknown as { _resolveFilename: Resolve };
const resolve = loader._resolveFilename;
loader._resolveFilename = (id, ...rest) =>
  resolve(id === 'react-native' ? 'react-native-web' : id, ...rest);

// They know nothing of the limits that polls have.
const { waitFor, waitUntil } = vi;
const { poll } = patience.expect;
const asObject = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? { timeout: options } : options;
vi.waitFor = (job, options) => waitFor(job, { ...poll, ...asObject(options) });
vi.waitUntil = (job, options) =>
  waitUntil(job, { ...poll, ...asObject(options) });

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  Object.assign(vi, { waitFor, waitUntil });
  loader._resolveFilename = resolve;
  rmSync(folder, { recursive: true, force: true });
});
