/** As the user saved the person, if they did. */
export const savedName = (userId: string): string =>
  `(SELECT NULLIF(TRIM(contact_name), '') FROM phone_contacts
   WHERE user_id = ${userId})`;

/**
 * A person's name as every table shows it: as the user saved it, else as the
 * person wrote it. Null where neither is known; what stands there then is up to
 * the caller. `userId`: the column that says who.
 */
export const personName = (userId: string): string => `COALESCE(
  ${savedName(userId)},
  (SELECT display_name FROM profiles WHERE id = ${userId}))`;

/**
 * What the chat in the row `c` is called here. Null for a group without a name, and
 * for somebody of whom nothing is known yet.
 */
export const CHAT_NAME = `CASE c.kind WHEN 'group' THEN c.title
  ELSE COALESCE(${personName('c.peer_user_id')}, c.title) END`;
