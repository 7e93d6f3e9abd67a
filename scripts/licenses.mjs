import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const LICENSE_FILE = /^(licen[cs]e|copying|notice)(?!.*\.[cm]?[jt]s$)/i;

function filesOf(folder) {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return []; // Made for another system, and not installed.
  }
}

function textOf(folder, license) {
  const texts = filesOf(folder)
    .filter((entry) => entry.isFile() && LICENSE_FILE.test(entry.name))
    .map(({ name }) => readFileSync(join(folder, name), 'utf8').trim());
  return texts.join('\n\n') || `License: ${license ?? 'see the package'}`;
}

/** Of all packages that a build may hold; those with the same text share it. */
export function licenseTexts() {
  const { packages } = JSON.parse(
    readFileSync(join(root, 'package-lock.json'), 'utf8'),
  );
  const owners = new Map();
  for (const [path, { version, license, dev }] of Object.entries(packages)) {
    const folder = join(root, path);
    if (path === '' || dev || filesOf(folder).length === 0) continue;
    const text = textOf(folder, license).replaceAll('\r\n', '\n');
    const name = path.split('node_modules/').at(-1);
    owners.set(text, (owners.get(text) ?? new Set()).add(`${name} ${version}`));
  }
  return [...owners]
    .map(([text, names]) => `${[...names].sort().join('\n')}\n\n${text}\n`)
    .join(`\n${'-'.repeat(80)}\n\n`);
}
