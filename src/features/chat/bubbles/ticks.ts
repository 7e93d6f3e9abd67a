const SINGLE = 'M2.5 8.6l3.6 3.6L13.6 4.4';
const DOUBLE = 'M1.5 8.6l3.6 3.6L12.6 4.4M10.1 11.6l0.6 0.6L18.2 4.4';
const HEIGHT = 16;

export type TicksProps = {
  /** It has arrived. */
  double: boolean;
  color: string;
  size?: number;
};

/** How far an own message has come, as properties of a drawing and its path. */
export function drawTicks({ double, color, size = HEIGHT }: TicksProps) {
  const width = double ? 22 : 16;
  return {
    drawing: {
      'aria-hidden': true,
      width: (size * width) / HEIGHT,
      height: size,
      viewBox: `0 0 ${width} ${HEIGHT}`,
    },
    path: {
      d: double ? DOUBLE : SINGLE,
      fill: 'none',
      stroke: color,
      strokeWidth: 1.9,
      strokeLinecap: 'round',
      strokeLinejoin: 'round',
    },
  } as const;
}
