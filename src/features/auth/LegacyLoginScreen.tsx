/** Its fields come next. */
export function LegacyLoginScreen() {
  return null;
}
