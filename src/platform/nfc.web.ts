import { backendAddress } from './backendAddress';
import { LOCAL_KEY } from './backendAddress.types';
import type { Nfc } from './nfc.types';

/**
 * Browsers on the local server stand in for phones: those that show the screen
 * for it touch. A link also comes by `dispatchEvent(new CustomEvent('nfc', {
 * detail: link }))`.
 */
const isPhone = backendAddress.key === LOCAL_KEY;
const SCREEN = '/nfc-share';
const EVENT = 'nfc';
const EVERY_MS = 1_000;

let offered: string | null = null;
let touching: ReturnType<typeof setInterval> | undefined;

async function touch(): Promise<void> {
  if (location.pathname !== SCREEN) return clearInterval(touching);
  if (offered === null || document.hidden) return;
  const answer = await fetch(`${backendAddress.url}/nfc`, {
    method: 'POST',
    body: offered,
  });
  for (const link of (await answer.json()) as string[])
    dispatchEvent(new CustomEvent(EVENT, { detail: link }));
}

export const nfc: Nfc = {
  isSupported: () => isPhone,
  isOn: () => isPhone,
  openSettings: () => undefined,
  offer({ full }) {
    offered = full;
  },
  withdraw() {
    offered = null;
  },
  startListening() {
    clearInterval(touching);
    // Nobody is near without a server.
    touching = setInterval(() => touch().catch(() => undefined), EVERY_MS);
  },
  onLink(listener) {
    const hear = ({ detail }: CustomEventInit<string>) =>
      detail && listener(detail);
    addEventListener(EVENT, hear);
    return () => removeEventListener(EVENT, hear);
  },
};
