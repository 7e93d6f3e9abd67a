import type { Page } from 'playwright-core';

/** Switches the lock on, as the security settings do. */
export const lockWith = (page: Page, pin: string): Promise<void> =>
  page.evaluate(async (digits) => {
    const salt = crypto.randomUUID();
    const text = new TextEncoder().encode(`wendral-app-lock:${salt}:${digits}`);
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', text));
    const secrets = {
      wendral_app_lock_pin_salt: salt,
      wendral_app_lock_pin_hash: [...hash]
        .map((byte) => byte.toString(16).padStart(2, '0'))
        .join(''),
      ovu_wendral_app_lock_enabled: 'true',
    };
    for (const [key, value] of Object.entries(secrets))
      localStorage.setItem(`secure:${key}`, value);
  }, pin);

/** With a finger. */
export async function typePin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByTestId(`pin-key-${digit}`).tap();
}
