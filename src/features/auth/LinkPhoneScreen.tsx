/** Its fields come next. */
export function LinkPhoneScreen() {
  return null;
}
