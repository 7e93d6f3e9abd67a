/**
 * In Node tests one process holds several phones: each is a copy of the
 * application's modules that reads its own settings here while it loads.
 */
export type NodePhone = {
  /** Everything that this phone stores. */
  folder: string;
  backendUrl: string;
  /** Preferred languages, best first. */
  languages?: string[];
  uses24HourClock?: boolean;
  /** Stands between the phone and the network. */
  fetch?: typeof fetch;
  WebSocket?: typeof WebSocket;
  /** The application was closed: nothing it still does reaches anything. */
  ended?: boolean;
  /** Told of each step out of the phone's memory; may end the application there. */
  onStep?: () => void;
  /** What the system closes when the process ends: open database files. */
  atEnd?: (() => void)[];
};

declare global {
  var phone: NodePhone;
}

export const phone = globalThis.phone;

/** Passes before each step that reaches storage or the network. */
export async function leaveMemory(): Promise<void> {
  phone.onStep?.();
  // A closed application doesn't fail, it stops: its waits never end.
  if (phone.ended) await new Promise(() => undefined);
}
