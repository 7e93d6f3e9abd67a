/** What a message has that nobody has changed, marked, answered or sealed. */
export const PLAIN_MESSAGE = {
  encryptionVersion: 0,
  keyEpoch: 0,
  replyToMessageId: null,
  editedAt: null,
  deletedAt: null,
  expiresAt: null,
  pinnedAt: null,
  refusal: null,
  starred: false,
};
