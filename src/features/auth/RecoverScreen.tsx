/** Its fields come next. */
export function RecoverScreen() {
  return null;
}
