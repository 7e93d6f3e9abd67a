type Clear = () => void | Promise<void>;

const clearings: Clear[] = [];

/** What belongs to a signed-in user and is held in memory goes with them. */
export function onSignOut(clear: Clear): void {
  clearings.push(clear);
}

/** One that fails doesn't save the others. */
export async function clearForSignOut(): Promise<void> {
  for (const clear of clearings)
    try {
      await clear();
    } catch (error) {
      console.warn('[auth] Could not clear after a sign-out:', error);
    }
}
