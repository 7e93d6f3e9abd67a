import Svg, { Path } from 'react-native-svg';

import { drawTicks, type TicksProps } from './ticks';

export function MessageTicks(props: TicksProps) {
  const { drawing, path } = drawTicks(props);
  return (
    <Svg {...drawing}>
      <Path {...path} />
    </Svg>
  );
}
