export function CallActionScreen() {
  return null;
}
