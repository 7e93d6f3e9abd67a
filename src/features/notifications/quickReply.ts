/** False when nothing was typed into a notification. Never fails. */
export const handleQuickReplyResponse = async (
  _response: unknown,
): Promise<boolean> => false;
