export function CallMiniOverlay() {
  return null;
}
