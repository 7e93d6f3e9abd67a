import { LONGEST_USERNAME, USERNAME_PATTERN } from '../../services/signInRules';

/** Usernames made from a person's name; whether they are free is the server's to say. */
export function usernameIdeas(
  displayName: string,
  random: () => number = Math.random,
  year = new Date().getFullYear(),
): string[] {
  const words = displayName
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^a-z0-9\s]/g, '')
    .split(/\s+/)
    .filter((word) => word !== '');
  const [first] = words;
  if (first === undefined) return [];

  const between = (low: number, high: number) =>
    low + Math.floor(random() * (high - low));
  const joined = words.join('');
  const ideas = [
    words.join('.'),
    joined,
    words.join('_'),
    `${joined}${between(10, 99)}`,
    `${first}${String(year % 100).padStart(2, '0')}`,
    `the.${joined}`,
    `${joined}.ovu`,
    `${first}_${between(100, 999)}`,
  ]
    .map((idea) => idea.slice(0, LONGEST_USERNAME))
    .filter((idea) => USERNAME_PATTERN.test(idea));
  return [...new Set(ideas)];
}
