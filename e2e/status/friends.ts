import type { Page } from 'playwright-core';

import { keepContact, type Person, signUp } from '../../test/people';
import { clientOf } from '../clientOf';
import { button } from '../talk';

/** Somebody whose statuses this phone's owner sees. */
export async function friendOf(page: Page, name: string): Promise<Person> {
  const friend = await signUp(name);
  const owner = await clientOf(page);
  await keepContact(owner, friend);
  await keepContact(friend, owner);
  return friend;
}

export const rowOf = (page: Page, name: string) =>
  button(page, `View ${name}'s status`);
