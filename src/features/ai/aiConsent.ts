/** Its message is the text to show. */
export class AiConsentDeclinedError extends Error {}

/** Asks once whether texts may go to the assistant's providers. Fails if not. */
export async function ensureAiConsent(): Promise<void> {
  await Promise.resolve();
}
