import wrapper from 'libsodium-wrappers-sumo';

import type { Call, Native, Runtime } from '../runtime';

const library = wrapper as unknown as Record<string, Call | number>;
await library.ready;

type Input = string | number | ArrayBuffer | null | undefined;

const taken = (value: Input) =>
  typeof value === 'object' && value !== null ? new Uint8Array(value) : value;

type KeyPair = { publicKey: Uint8Array; privateKey: Uint8Array };

/** The binding hands over memory, not bytes, and has its own name for a secret. */
function handed(result: unknown): unknown {
  if (result instanceof Uint8Array) return result.buffer;
  if (typeof result !== 'object') return result;
  const { publicKey, privateKey } = result as KeyPair;
  return { publicKey: publicKey.buffer, secretKey: privateKey.buffer };
}

const call = (name: string, ...values: Input[]) =>
  handed((library[name] as Call)(...values.map(taken)));

/** The binding's C++ refuses bytes here. */
function text(value: Input): Input {
  if (typeof value !== 'string') throw new Error('Additional data is no text');
  return value;
}

const AEAD = 'crypto_aead_xchacha20poly1305_ietf';

/** Where the binding's order is not that of the library. */
const ordered: Record<string, Native> = {
  from_base64_to_arraybuffer: (value: string, variant: number) =>
    call('from_base64', value, variant),
  [`${AEAD}_encrypt`]: (
    message: Input,
    data: Input,
    nonce: Input,
    key: Input,
  ) => call(`${AEAD}_encrypt`, message, text(data), null, nonce, key),
  [`${AEAD}_decrypt`]: (sealed: Input, data: Input, nonce: Input, key: Input) =>
    call(`${AEAD}_decrypt`, null, sealed, text(data), nonce, key),
};

/** The C++ part of react-native-libsodium, by the same C functions. */
export function installSodium({ global, native }: Runtime): void {
  for (const [name, value] of Object.entries(library))
    if (/^(crypto_|randombytes_|to_)/.test(name))
      global[`jsi_${name}`] =
        typeof value === 'number'
          ? value
          : native((...values: Input[]) => call(name, ...values));
  for (const [name, job] of Object.entries(ordered))
    global[`jsi_${name}`] = native(job);
}
