/** Its message is the text to show. */
export class AuthError extends Error {
  constructor(message: string, options?: ErrorOptions) {
    super(message, options);
    this.name = 'AuthError';
  }
}

export const LONGEST_USERNAME = 27;
export const USERNAME_PATTERN =
  /^(?!.*\.\.)(?!\.)(?!.*\.$)[A-Za-z0-9._]{3,27}$/;

const SECONDS = { second: 1, minute: 60, hour: 3600 };

/** How long the server wants to be left alone, as its message words it. */
export function waitSecondsFromError(message: string): number | undefined {
  const again = /try again in (\d+) (second|minute|hour)s?/i.exec(message);
  if (again) {
    const unit = again[2]?.toLowerCase() as keyof typeof SECONDS;
    return Number(again[1]) * SECONDS[unit];
  }
  const after = /after (\d+) seconds?/i.exec(message);
  return after ? Number(after[1]) : undefined;
}

/** 0:05, 1:00, 1:02:05 */
export function formatWait(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  const two = (value: number) => String(value).padStart(2, '0');
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const rest = two(whole % 60);
  return hours > 0 ? `${hours}:${two(minutes)}:${rest}` : `${minutes}:${rest}`;
}
