import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { phone } from './phone.node';

/** A small map of texts in one file, written as a whole at each change. */
export function storageFile(name: string) {
  const path = join(phone.folder, name);
  const values = new Map<string, string>(read(path));
  const save = () => {
    if (phone.ended) return;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(`${path}.new`, JSON.stringify([...values]));
    renameSync(`${path}.new`, path);
  };
  return {
    get: (key: string) => values.get(key) ?? null,
    set(key: string, value: string) {
      values.set(key, value);
      save();
    },
    remove(key: string) {
      if (values.delete(key)) save();
    },
    keys: () => [...values.keys()],
  };
}

function read(path: string): [string, string][] {
  try {
    return JSON.parse(readFileSync(path, 'utf8')) as [string, string][];
  } catch {
    return []; // a new phone
  }
}
