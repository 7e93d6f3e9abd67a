import { rmSync } from 'node:fs';
import Module from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, vi } from 'vitest';

// For tests that need no phone of their own.
const folder = join(tmpdir(), `phone-${process.pid}`);
globalThis.phone = { folder, backendUrl: '' };
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// Packages in CommonJS ask for react-native themselves, past the alias.
type Resolve = (id: string, ...rest: unknown[]) => string;
const loader = Module as unknown as { _resolveFilename: Resolve };
const resolve = loader._resolveFilename;
loader._resolveFilename = (id, ...rest) =>
  resolve(id === 'react-native' ? 'react-native-web' : id, ...rest);

// A busy machine takes longer than the second that a wait has by default.
const { waitFor, waitUntil } = vi;
const patiently = (options: Parameters<typeof waitFor>[1] = {}) =>
  typeof options === 'number' ? options : { timeout: 15_000, ...options };
vi.waitFor = (job, options) => waitFor(job, patiently(options));
vi.waitUntil = (job, options) => waitUntil(job, patiently(options));
