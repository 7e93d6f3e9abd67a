export function chunksOf<Item>(items: Item[], size: number): Item[][] {
  const chunks: Item[][] = [];
  for (let start = 0; start < items.length; start += size)
    chunks.push(items.slice(start, start + size));
  return chunks;
}

const IDS_IN_AN_ADDRESS = 100;

/** For requests by id: more at once make an address that servers refuse. */
export const idChunksOf = (ids: string[]) => chunksOf(ids, IDS_IN_AN_ADDRESS);
