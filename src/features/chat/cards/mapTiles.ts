import { backendAddress } from '../../../platform/backendAddress';
import { LOCAL_KEY } from '../../../platform/backendAddress.types';
import { WEBSITE } from '../../../services/links';

export const MAP_ATTRIBUTION = '© OpenStreetMap contributors';

/** The map service wants to know who asks. */
export const TILE_READER = `Wendral-Android/1.1 (+${WEBSITE ?? backendAddress.url})`;

const TILE = 256;
const ZOOM = 15;
/** The map has no poles. */
const MOST_NORTHERN = 85.05;

/** The local server draws its own. */
const TILE_SERVICE =
  process.env.EXPO_PUBLIC_MAP_TILES_URL ??
  (backendAddress.key === LOCAL_KEY
    ? `${backendAddress.url}/tiles/`
    : 'https://tile.openstreetmap.org/');

export type MapTile = {
  key: string;
  url: string;
  left: number;
  top: number;
  size: number;
};

/** The tiles of a window with this place at its centre. */
export function mapTiles(
  latitude: number,
  longitude: number,
  width: number,
  height: number,
  { zoom = ZOOM }: { zoom?: number } = {},
): MapTile[] {
  const count = 2 ** zoom;
  const world = TILE * count;
  const clamped = Math.max(-MOST_NORTHERN, Math.min(MOST_NORTHERN, latitude));
  const sine = Math.sin((clamped * Math.PI) / 180);
  const x = ((longitude + 180) / 360) * world - width / 2;
  const y =
    (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * world -
    height / 2;

  const tiles: MapTile[] = [];
  const [lastColumn, lastRow] = [(x + width) / TILE, (y + height) / TILE];
  for (let column = Math.floor(x / TILE); column <= lastColumn; column += 1)
    for (let row = Math.floor(y / TILE); row <= lastRow; row += 1) {
      if (row < 0 || row >= count) continue;
      // Beyond the last column the world begins anew.
      const wrapped = ((column % count) + count) % count;
      tiles.push({
        key: `${zoom}/${column}/${row}`,
        url: `${TILE_SERVICE}${zoom}/${wrapped}/${row}.png`,
        left: Math.round(column * TILE - x),
        top: Math.round(row * TILE - y),
        size: TILE,
      });
    }
  return tiles;
}
