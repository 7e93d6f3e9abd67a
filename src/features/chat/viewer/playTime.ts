/*
 * Writes a count of seconds as a clock reading for the video controls.
 */
import { formatDuration } from '../../../media/formats';

const HOUR = 3_600;

/** From seconds: 0:09, 1:15, 1:02:05. */
export function playTime(time: number): string {
  // NaN, infinite and negative times all read as zero.
  const seconds = Number.isFinite(time) ? Math.max(0, Math.floor(time)) : 0;
  // Of 3,725 seconds 125 are left here; padded to five characters they follow the hour as 1:02:05.
  const rest = formatDuration((seconds % HOUR) * 1_000);
  return seconds < HOUR
    ? rest
    : `${Math.floor(seconds / HOUR)}:${rest.padStart(5, '0')}`;
}
