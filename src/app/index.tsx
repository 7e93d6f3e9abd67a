/** Left as soon as it is known where the person has to be. */
export default function StartRoute() {
  return null;
}
