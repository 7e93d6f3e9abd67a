import { inject } from 'vitest';

import { done, type Person } from './people';

export type Push = {
  to: string;
  priority: string;
  data: Record<string, string>;
};

/** What the push relay was told to send to somebody, so far. */
export async function pushesTo(
  { id }: Pick<Person, 'id'>,
  url = inject('backendUrl'),
): Promise<Push[]> {
  const sent = await fetch(`${url}/local/pushes`);
  const pushes = (await sent.json()) as Push[];
  return pushes.filter(({ data }) => data.recipientId === id);
}

/** As phones do it for all accounts on them. */
export const claimToken = (
  { id, client }: Pick<Person, 'id' | 'client'>,
  token = `ExponentPushToken[${id}]`,
  accounts: Pick<Person, 'id'>[] = [],
) =>
  done(
    client.rpc('claim_push_token', {
      push_token: token,
      push_platform: 'android',
      keep_user_ids: accounts.map(({ id }) => id),
    }),
  );
