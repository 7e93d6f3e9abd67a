/** Only browsers let people drop something on the application. */
export const DropHint = () => null;
