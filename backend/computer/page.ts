import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

import { build } from 'esbuild';

const here = (name: string) => fileURLToPath(new URL(name, import.meta.url));

let script: Promise<Uint8Array<ArrayBuffer>> | undefined;

/** With what the application itself uses in browsers. */
async function bundle() {
  const { outputFiles } = await build({
    entryPoints: [here('script.ts')],
    bundle: true,
    format: 'esm',
    platform: 'browser',
    resolveExtensions: ['.web.ts', '.ts', '.mjs', '.js'],
    write: false,
    logLevel: 'silent',
  });
  return new Uint8Array(outputFiles[0]?.contents ?? []);
}

/**
 * A page that stands in for the web version: a phone signs it in by its code, and
 * it shows the newest texts. Made when it is first called up.
 */
export async function computerPage(part: string): Promise<Response> {
  if (part === 'script') {
    script ??= bundle();
    return new Response(await script, {
      headers: { 'content-type': 'text/javascript' },
    });
  }
  const page = await readFile(here('page.html'), 'utf8');
  const application = `http://127.0.0.1:${process.env.PORT ?? 8081}`;
  return new Response(page.replace('%APPLICATION%', application), {
    headers: { 'content-type': 'text/html; charset=utf-8' },
  });
}
