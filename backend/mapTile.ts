const SIZE = 256;

/** The same for the same place, whoever asks. Between 0 and 1. */
function chance(...of: number[]): number {
  const mixed = of.reduce(
    (sum, each) =>
      Math.imul(sum ^ (each + 0x9e3779b9), 0x85ebca6b) ^ (sum >>> 13),
    0x1234567,
  );
  return (Math.imul(mixed ^ (mixed >>> 15), 0xc2b2ae35) >>> 0) / 2 ** 32;
}

const COLORS = {
  ground: '#F2EFE9',
  house: '#DFD8CE',
  park: '#C9E4B8',
  water: '#AAD3DF',
  edge: '#D3CCC0',
  street: '#FFFFFF',
  road: '#FBD58A',
};

const STREETS = [0, 64, 128, 192];

function block(column: number, row: number, x: number, y: number): string {
  const kind = chance(column, row, x, y);
  const area = (color: string, inset = 0) =>
    `<rect x="${x + inset}" y="${y + inset}" width="${64 - 2 * inset}" height="${64 - 2 * inset}" rx="3" fill="${color}"/>`;
  if (kind < 0.14) return area(COLORS.park);
  if (kind < 0.19) return area(COLORS.water);
  return [11, 35]
    .flatMap((left) => [11, 35].map((top) => [left, top] as const))
    .filter(([left, top]) => chance(column, row, x + left, y + top) < 0.75)
    .map(([left, top]) => {
      const width = 12 + Math.round(6 * chance(column, x + left, top));
      return `<rect x="${x + left}" y="${y + top}" width="${width}" height="17" fill="${COLORS.house}"/>`;
    })
    .join('');
}

/** Streets meet at the edges of the tiles, as they have the same width there. */
function streets(
  column: number,
  row: number,
  color: 'edge' | 'inside',
): string {
  const wider = color === 'edge' ? 2 : 0;
  const line = (place: number, along: 'x' | 'y') => {
    const isRoad = place === 128 && (along === 'x' ? column : row) % 2 === 0;
    const width = (isRoad ? 13 : 7) + wider;
    const fill = wider ? COLORS.edge : isRoad ? COLORS.road : COLORS.street;
    const path = along === 'x' ? `M${place} 0V${SIZE}` : `M0 ${place}H${SIZE}`;
    return `<path d="${path}" stroke="${fill}" stroke-width="${width}"/>`;
  };
  return [...STREETS, SIZE]
    .flatMap((place) => [line(place, 'x'), line(place, 'y')])
    .join('');
}

/** A piece of a town that isn't there, in place of a map service's. */
export function mapTile(path: string): Response {
  const [, column, row] = /^\/tiles\/\d+\/(\d+)\/(\d+)\.png$/.exec(path) ?? [];
  if (!column || !row) return new Response('Not found', { status: 404 });
  const place = [Number(column), Number(row)] as const;
  const blocks = STREETS.flatMap((x) =>
    STREETS.map((y) => block(...place, x, y)),
  );
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">` +
    `<rect width="${SIZE}" height="${SIZE}" fill="${COLORS.ground}"/>` +
    blocks.join('') +
    streets(...place, 'edge') +
    streets(...place, 'inside') +
    '</svg>';
  return new Response(svg, {
    headers: {
      'content-type': 'image/svg+xml',
      'cache-control': 'public, max-age=86400',
    },
  });
}
