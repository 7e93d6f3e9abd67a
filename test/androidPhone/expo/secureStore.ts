import { existsSync, readFileSync, writeFileSync } from 'node:fs';

import type { Asked } from '../asked';
import type { Answers } from './answers';

/**
 * Values that the phone's key store seals and opens. `waits` gets a line for each
 * time that the script stood still for it; what was never written needs no key.
 */
export function secureStore(
  path: string,
  waits: string[],
  asked: Asked,
): Answers {
  const values: Record<string, string> = existsSync(path)
    ? JSON.parse(readFileSync(path, 'utf8'))
    : {};
  const save = () => writeFileSync(path, JSON.stringify(values));

  function getValueWithKey(key: string) {
    if (key in values) asked.keyStore += 1;
    return values[key] ?? null;
  }
  function setValueWithKey(value: string, key: string) {
    values[key] = value;
    save();
  }
  return {
    functions: {
      getValueWithKey,
      setValueWithKey,
      getValueWithKeySync(key: string) {
        if (key in values) waits.push(`opens ${key}`);
        return getValueWithKey(key);
      },
      setValueWithKeySync(value: string, key: string) {
        waits.push(`seals ${key}`);
        setValueWithKey(value, key);
      },
      deleteValueWithKey(key: string) {
        delete values[key];
        save();
      },
    },
  };
}
