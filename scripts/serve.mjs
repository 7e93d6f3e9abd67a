// Serves the browser build. The page learns here where its server is, so one
// build serves any port.
import { readFileSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';

import { isWelcome } from '../backend/visitors.mjs';

const types = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.css': 'text/css',
  '.txt': 'text/plain; charset=utf-8',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** What is small already only gets larger. */
const compressed = new Set(['.js', '.json', '.css', '.svg', '.ttf', '.wasm']);

/** Any key does for the local server; by this one the application knows it. */
export const localKey = 'sb_publishable_local';

/** Every address of a screen is the one page. A username may end like a file. */
const isPage = (path) =>
  !extname(path) || path === '/index.html' || path.startsWith('/u/');

/** Their names change with their content. */
const isBuilt = (path) => /^\/(_expo|assets)\//.test(path);

function pathOf(request) {
  try {
    return normalize(decodeURIComponent(request.url.split('?')[0]));
  } catch {
    return '/'; // nothing that was ever built
  }
}

export function serveApplication({ folder, port, backendUrl }) {
  const settings = JSON.stringify({ url: backendUrl, key: localKey });
  const page = readFileSync(join(folder, 'index.html'), 'utf8').replace(
    '<head>',
    `<head><script>window.__WENDRAL__=${settings}</script>`,
  );
  const smaller = new Map();
  /** Compressed once. */
  function compress(file) {
    if (!smaller.has(file))
      smaller.set(file, readFile(file).then(promisify(gzip)));
    return smaller.get(file);
  }
  const isFile = (path) =>
    path.startsWith(folder) &&
    statSync(path, { throwIfNoEntry: false })?.isFile();

  async function answer(request, response) {
    const path = pathOf(request);
    const file = join(folder, path);
    const type = types[extname(file)];
    if (!isWelcome(request.headers)) {
      response.writeHead(403).end();
    } else if (isPage(path)) {
      response.writeHead(200, {
        'content-type': types['.html'],
        'cache-control': 'no-store',
        'content-security-policy': "frame-ancestors 'none'",
      });
      response.end(page);
    } else if (!isFile(file)) {
      response.writeHead(404).end();
    } else {
      const isCompressed =
        compressed.has(extname(file)) &&
        /\bgzip\b/.test(request.headers['accept-encoding']);
      const content = await (isCompressed ? compress(file) : readFile(file));
      response.writeHead(200, {
        'content-type': type ?? 'application/octet-stream',
        'content-length': content.length,
        ...(isCompressed && { 'content-encoding': 'gzip' }),
        vary: 'accept-encoding',
        'cache-control': isBuilt(path)
          ? 'public, max-age=31536000, immutable'
          : 'no-cache',
      });
      response.end(content);
    }
  }
  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.writeHead(400).end());
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () =>
      resolve({
        url: `http://127.0.0.1:${server.address().port}`,
        close: () => {
          server.close();
          server.closeAllConnections();
        },
      }),
    );
  });
}
