/** By their address. One that comes back needn't appear softly once more. */
export const shownGifs = new Set<string>();
