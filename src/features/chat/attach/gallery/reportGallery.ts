import { reportError } from '../../../../services/crashReporter';

/** A gallery that stays empty looks like a phone without photos: makers hear of it. */
export function reportGallery(text: string, cause?: unknown): void {
  const reason = cause instanceof Error ? cause.message : String(cause);
  const whole = cause === undefined ? text : `${text}: ${reason}`;
  reportError(new Error(whole, { cause }), { where: 'gallery' });
}
