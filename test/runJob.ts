import { inject } from 'vitest';

/** Runs one of the server's jobs now, and waits for the requests that it sets off. */
export async function runJob(
  name: string,
  url = inject('backendUrl'),
): Promise<void> {
  const address = `${url}/local/jobs/${encodeURIComponent(name)}`;
  const answer = await fetch(address, { method: 'POST' });
  if (!answer.ok) throw new Error(`${name}: ${await answer.text()}`);
}
