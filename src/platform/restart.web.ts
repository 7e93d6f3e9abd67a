/** Loads the page anew; nothing in memory survives. */
export async function restartRuntime(): Promise<void> {
  window.location.reload();
}
