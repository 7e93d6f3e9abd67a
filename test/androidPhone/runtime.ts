import vm from 'node:vm';

/** Node has these; Hermes doesn't. */
const REMOVE_WHAT_HERMES_LACKS = `
  for (const name of ['WebAssembly', 'SharedArrayBuffer', 'Atomics', 'Iterator'])
    delete globalThis[name];
  for (const name of Object.getOwnPropertyNames(Intl))
    if (!['Collator', 'DateTimeFormat', 'NumberFormat', 'getCanonicalLocales'].includes(name))
      delete Intl[name];`;

/** Node's own world has these; a new world lacks them, and Hermes brings them. */
const ADD_WHAT_HERMES_HAS = `(encode) => {
  globalThis.TextEncoder = class TextEncoder {
    encoding = 'utf-8';
    encode(text = '') { return encode(String(text)); }
  };
  globalThis.HermesInternal = {
    getRuntimeProperties: () => ({ 'OSS Release Version': 'for RN 0.86' }),
    hasPromise: () => true,
    useEngineQueue: () => true,
    enablePromiseRejectionTracker() {},
    ttiReached() {},
  };
}`;

const NOTE_PATTERNS = `(note) => {
  globalThis.RegExp = new Proxy(RegExp, {
    construct(target, parts) {
      const made = Reflect.construct(target, parts);
      note(String(made));
      return made;
    },
  });
}`;

const SET_CLOCK_AHEAD = `(ms) => {
  const { now } = Date;
  Date.now = () => now() + ms;
  globalThis.Date = new Proxy(Date, {
    construct: (target, parts, made) =>
      Reflect.construct(target, parts.length > 0 ? parts : [target.now()], made),
  });
}`;

/** As the script calls it. */
export type Call = (...values: unknown[]) => unknown;
/** As it is written here: with the types that its caller is known to give. */
export type Native = (...values: never[]) => unknown;

/**
 * The world that a phone's script runs in, like the one that Hermes gives it.
 * It has its own Object, Array and Promise, so whatever a native answer holds is
 * made anew on the way in.
 */
export function createRuntime(clockAheadMs: number) {
  const context = vm.createContext();
  const inside = <T>(code: string): T => vm.runInContext(code, context) as T;

  const faults = new Set<string>();
  const atEnd: (() => void)[] = [];
  let hasEnded = false;
  /** Regular expressions that were made from text, and so never compiled. */
  const patterns = new Set<string>();

  const newBytes = inside<(size: number) => Uint8Array>(
    '(size) => new Uint8Array(size)',
  );
  const newList = inside<() => unknown[]>('() => []');
  const newObject = inside<() => Record<string, unknown>>('() => ({})');
  const newError = inside<(message: string) => Error>(
    '(message) => new Error(message)',
  );
  const newPromise = inside<
    (start: (resolve: Call, reject: Call) => void) => unknown
  >('(start) => new Promise(start)');

  function errorInside(error: unknown): Error {
    const { message, code } = error as { message?: string; code?: string };
    const copy = newError(message ?? String(error));
    return Object.assign(copy, { code: code ?? 'ERR_UNEXPECTED' });
  }

  /** A copy for the script. What was made in its world stays as it is. */
  function give(value: unknown): unknown {
    if (value instanceof Uint8Array) {
      const copy = newBytes(value.length);
      copy.set(value);
      return copy;
    }
    if (value instanceof ArrayBuffer)
      return (give(new Uint8Array(value)) as Uint8Array).buffer;
    if (value instanceof Promise)
      return newPromise((resolve, reject) => {
        // A process that has ended hears nothing more, and so does nothing more.
        value.then(
          (result) => hasEnded || resolve(give(result)),
          (error) => hasEnded || reject(errorInside(error)),
        );
      });
    if (value instanceof Array) {
      const copy = newList();
      for (const item of value) copy.push(give(item));
      return copy;
    }
    if (
      typeof value !== 'object' ||
      value === null ||
      Object.getPrototypeOf(value) !== Object.prototype
    )
      return value;
    const copy = newObject();
    for (const [key, inner] of Object.entries(value)) copy[key] = give(inner);
    return copy;
  }

  /** The script's own function, which gets copies too. */
  const callback = (value: unknown) =>
    typeof value === 'function'
      ? (...answers: unknown[]) => value(...answers.map(give))
      : value;

  /** A function for the script to call: it gets copies, and errors of its own. */
  const native =
    (job: Native): Call =>
    (...values) => {
      try {
        return give((job as Call)(...values.map(callback)));
      } catch (error) {
        throw errorInside(error);
      }
    };

  /** Runs a piece of the script that nobody else would catch an error of. */
  function safely(job: () => unknown): void {
    if (hasEnded) return;
    try {
      job();
    } catch (error) {
      faults.add(`uncaught: ${(error as Error)?.stack ?? error}`);
    }
  }

  inside(REMOVE_WHAT_HERMES_LACKS);
  inside<Call>(ADD_WHAT_HERMES_HAS)(
    native((text: string) => new TextEncoder().encode(text)),
  );
  inside<Call>(NOTE_PATTERNS)((pattern: string) => patterns.add(pattern));
  inside<Call>(SET_CLOCK_AHEAD)(clockAheadMs);

  return {
    global: inside<Record<string, unknown>>('globalThis'),
    run: (script: vm.Script) => script.runInContext(context),
    inside,
    give,
    native,
    safely,
    faults,
    patterns,
    atEnd,
    hasEnded: () => hasEnded,
    /** The system ends the process, without a word to the script. */
    end() {
      if (hasEnded) return;
      hasEnded = true;
      for (const job of atEnd) job();
    },
  };
}

export type Runtime = ReturnType<typeof createRuntime>;
