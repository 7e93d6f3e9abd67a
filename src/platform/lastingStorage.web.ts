/** Else a browser that runs out of room deletes chats and keys unasked. */
export const askForLastingStorage = async (): Promise<void> => {
  await navigator.storage.persist();
};
