/** Where somebody is, as a message holds it. */
export type Place = {
  lat: number;
  lng: number;
  label: string;
  live: boolean;
  /** Of a live one. */
  expiresAt: string | null;
};

/** What isn't on the earth is no place: to draw it would never end. */
const isWithin = (degrees: unknown, most: number): degrees is number =>
  typeof degrees === 'number' && Math.abs(degrees) <= most;

export const isOnEarth = (lat: unknown, lng: unknown): boolean =>
  isWithin(lat, 90) && isWithin(lng, 180);

/** Null for what isn't one: it comes from other phones. */
export function locationFromMessage(
  content: string | null | undefined,
): Place | null {
  try {
    const place = JSON.parse(content ?? '') as Partial<
      Record<keyof Place, unknown>
    > | null;
    if (!isWithin(place?.lat, 90) || !isWithin(place.lng, 180)) return null;
    const { lat, lng, label, live, expiresAt } = place;
    if (typeof label !== 'string') return null;
    return {
      ...{ lat, lng, label },
      live: live === true,
      expiresAt: typeof expiresAt === 'string' ? expiresAt : null,
    };
  } catch {
    return null;
  }
}
