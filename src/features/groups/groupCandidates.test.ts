import { expect, test } from 'vitest';

import { matchCandidates } from './groupCandidates';

const person = (id: string, username = '') => ({
  id,
  username,
  name: id,
  avatarUrl: null,
});

test.each([
  ['', ['Sara'], ['Omar', 'Lina']],
  ['om', [], ['Omar', 'Tom']],
  ['@sa', ['Sara'], ['Tom']],
])('%j offers contacts, then chat partners, each once', (text, own, others) => {
  const isFound = text !== '';
  const offered = matchCandidates(text, {
    contacts: [person('Sara', 'sara')],
    partners: [person('Sara'), person('Omar'), person('Lina')],
    found: isFound ? [person('Tom', 'tom'), person('Sara', 'sara')] : [],
  });
  const namesOf = (people: { name: string }[]) =>
    people.map(({ name }) => name);
  expect(namesOf(offered.contacts)).toEqual(own);
  expect(namesOf(offered.others)).toEqual(others);
});
