import type { SupabaseClient } from '@supabase/supabase-js';

import { chunksOf } from '../src/utils/chunksOf';
import { done, type Person, signUp } from './people';

const AT_ONCE = 20;

/** Every person does it, some at the same time. */
export async function allOf<Result>(
  people: Person[],
  deed: (person: Person) => Promise<Result>,
): Promise<void> {
  for (const some of chunksOf(people, AT_ONCE))
    await Promise.all(some.map(deed));
}

/** A group of its owner and so many others, who have no phones. */
export async function newLargeGroup(
  owner: SupabaseClient,
  others: number,
  url?: string,
): Promise<{ group: string; people: Person[] }> {
  const people: Person[] = [];
  const names = Array.from(
    { length: others },
    (_, place) => `villager${place}`,
  );
  for (const some of chunksOf(names, AT_ONCE))
    people.push(...(await Promise.all(some.map((name) => signUp(name, url)))));
  await allOf(people, ({ id, client }) =>
    done(
      client
        .from('user_settings')
        .upsert({
          user_id: id,
          privacy: { who_can_add_to_groups: 'everyone' },
        })
        .select('user_id'),
    ),
  );
  const group = await done<string>(
    owner.rpc('create_group_conversation', {
      group_title: 'The whole village',
      member_ids: people.map(({ id }) => id),
    }),
  );
  return { group, people };
}
