export function VideoCallScreen() {
  return null;
}
