/** Lets the person choose the chat that is to have what was shared. */
export function ShareTargetHost() {
  return null;
}
