const MOST_ARCS = 30;
const WIDEST_GAP = 6;

export const RING_WIDTH = 2.6;

type Ring = { size: number; count: number; unseen: number };

/** From the top clockwise, as lines to draw: `unseen` are the last ones. */
export function ringArcs({ size, count, unseen }: Ring) {
  const arcs = Math.min(MOST_ARCS, Math.max(1, count));
  const radius = (size - RING_WIDTH) / 2;
  const around = 2 * Math.PI * radius;
  const gap = arcs > 1 ? Math.min(WIDEST_GAP, around / arcs / 3) : 0;

  const at = (length: number) => {
    const angle = length / radius - Math.PI / 2;
    return [Math.cos(angle), Math.sin(angle)]
      .map((part) => (size / 2 + radius * part).toFixed(2))
      .join(' ');
  };
  const arcTo = (length: number) => `A${radius} ${radius} 0 0 1 ${at(length)}`;
  const lines = Array.from({ length: arcs }, (_, index) => {
    const start = (index * around) / arcs;
    const length = around / arcs - gap;
    // In halves: one arc can't end where it began.
    return `M${at(start)}${arcTo(start + length / 2)}${arcTo(start + length)}`;
  });
  const seen = Math.max(0, arcs - unseen);
  return {
    seen: lines.slice(0, seen).join(''),
    unseen: lines.slice(seen).join(''),
  };
}
