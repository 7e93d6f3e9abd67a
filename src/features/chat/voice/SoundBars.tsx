import Svg, { Path } from 'react-native-svg';

import { drawingOf, type SoundBarsProps } from './soundLevels';

/** How a recording sounds; from left to right in every language. */
export function SoundBars(props: SoundBarsProps) {
  const { frame, paths } = drawingOf(props);
  return (
    <Svg aria-hidden {...frame}>
      {paths.map((path) => (
        <Path key={path.stroke} {...path} />
      ))}
    </Svg>
  );
}
