export function CallRatingSheet() {
  return null;
}
