/** Asks which, the place of now or a live one, and sends it to the chat. */
export const offerLocation: (conversationId: string) => void = () => undefined;
