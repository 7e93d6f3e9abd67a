export function VoiceCallScreen() {
  return null;
}
