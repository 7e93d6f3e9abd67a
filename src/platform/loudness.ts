/** Of the loudest moment, in decibels up to 0. */
export function loudness(waves: Float32Array): number {
  let peak = 0;
  for (const wave of waves) peak = Math.max(peak, Math.abs(wave));
  return 20 * Math.log10(peak);
}
