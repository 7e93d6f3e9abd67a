import { drawTicks, type TicksProps } from './ticks';

/** The browser's own elements: every own message has them, and those of a phone do more. */
export function MessageTicks(props: TicksProps) {
  const { drawing, path } = drawTicks(props);
  return (
    <svg {...drawing}>
      <path {...path} />
    </svg>
  );
}
