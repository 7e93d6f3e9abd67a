import { drawingOf, type SoundBarsProps } from './soundLevels';

/** A chat opens with many of them, and the phone's views take longer here. */
export function SoundBars(props: SoundBarsProps) {
  const { frame, paths } = drawingOf(props);
  return (
    <svg aria-hidden {...frame}>
      {paths.map((path) => (
        <path key={path.stroke} {...path} />
      ))}
    </svg>
  );
}
