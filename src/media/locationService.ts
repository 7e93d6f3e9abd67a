import { position } from '../platform/position';
import type { Position } from '../platform/position.types';
import { ensureLocationPermission } from '../services/permissions';
import { within } from '../utils/within';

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

/** What a message of the place holds. */
export const locationToContent = ({
  lat,
  lng,
  label,
  live,
  expiresAt,
}: Place): string =>
  JSON.stringify({ lat, lng, label, ...(live && { live, expiresAt }) });

/** Passed on, somebody on the move is where they were, and no more. */
export function asPlainPlace(content: string | null): string | null {
  const place = locationFromMessage(content);
  return place && locationToContent({ ...place, live: false });
}

/** Inside a house it may take a while. */
const FINDING_MS = 20_000;
/** The place goes out without its name rather than late. */
const NAMING_MS = 3_000;

export const coordinatesOf = ({ lat, lng }: Pick<Place, 'lat' | 'lng'>) =>
  `${lat.toFixed(5)}, ${lng.toFixed(5)}`;

type Picked =
  | { ok: true; payload: Place; accuracy: Position['accuracy'] }
  | { ok: false; reason: 'permission' | 'unavailable' | 'error' };

/** Where this phone is now, after asking for the permission if need be. */
export async function pickCurrentLocation(): Promise<Picked> {
  try {
    if (!(await ensureLocationPermission()))
      return { ok: false, reason: 'permission' };
    const found = await within(FINDING_MS, position.currentAsync());
    if (!found || !isOnEarth(found.latitude, found.longitude))
      return { ok: false, reason: 'unavailable' };
    const place = { lat: found.latitude, lng: found.longitude };
    const names = await within(NAMING_MS, position.namesAsync(found));
    const label = names?.slice(0, 2).join(', ') || coordinatesOf(place);
    const payload = { ...place, label, live: false, expiresAt: null };
    return { ok: true, payload, accuracy: found.accuracy };
  } catch (error) {
    console.warn('[Location] Could not find the place:', error);
    return { ok: false, reason: 'error' };
  }
}

/** Such an address knows no exponents. */
const decimal = (degrees: number) =>
  String(Math.abs(degrees) < 1e-6 ? 0 : degrees);

/** Brackets would end a name there, and half an emoji has no address. */
const NOT_IN_NAMES = /[()\p{Cs}]/gu;

/**
 * Shows the place in an application for maps. They move to what comes first, and put
 * a pin on what they are asked for: a name alone they would search for.
 */
export function mapsOpenUrl(lat: number, lng: number, label: string): string {
  const point = `${decimal(lat)},${decimal(lng)}`;
  const name = label.replace(NOT_IN_NAMES, ' ').trim();
  const called = name && `(${encodeURIComponent(name)})`;
  return `geo:${point}?q=${point}${called}`;
}
