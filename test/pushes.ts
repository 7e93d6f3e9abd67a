import { inject } from 'vitest';

import type { Person } from './people';

export type Push = {
  to: string;
  title?: string;
  body?: string;
  data: Record<string, string>;
};

/** What the push relay was told to send to somebody, so far. */
export async function pushesTo({ id }: Pick<Person, 'id'>): Promise<Push[]> {
  const sent = await fetch(`${inject('backendUrl')}/local/pushes`);
  const pushes = (await sent.json()) as Push[];
  return pushes.filter(({ data }) => data.recipientId === id);
}
