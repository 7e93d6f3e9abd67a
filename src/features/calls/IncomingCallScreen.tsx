export function IncomingCallScreen() {
  return null;
}
