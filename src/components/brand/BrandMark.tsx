import { useId } from 'react';
import Svg, { Defs, LinearGradient, Path, Stop } from 'react-native-svg';

import { palette } from '../../theme/tokens';
import { drawnWhite } from '../forcedColors';
import { BUBBLE, BUBBLE_LETTER, BUBBLE_PLUS, BUBBLE_VIEW_BOX } from './shapes';

/** The brand's picture: in its colours, or white for dark backgrounds. */
export function BrandMark(props: { size: number; onDark?: boolean }) {
  const gradient = useId();
  const { size, onDark = false } = props;
  if (onDark) return <WhiteBubble size={size} inside={BUBBLE_LETTER} />;
  const [dark, middle, light] = palette.gradient;
  return (
    <Svg aria-hidden width={size} height={size} viewBox={BUBBLE_VIEW_BOX}>
      <Defs>
        <LinearGradient id={gradient} x1="0" y1="0" x2="1" y2="1">
          <Stop offset="0" stopColor={light} />
          <Stop offset="0.55" stopColor={middle} />
          <Stop offset="1" stopColor={dark} />
        </LinearGradient>
      </Defs>
      <Path d={BUBBLE} fill={`url(#${gradient})`} />
      <Path d={BUBBLE_LETTER} fill={palette.neutral0} />
    </Svg>
  );
}

/** Stands on the button that begins a new chat. */
export const ComposeMark = (props: { size: number }) => (
  <WhiteBubble size={props.size} inside={BUBBLE_PLUS} />
);

/** What stands inside is cut out and shows the background. */
function WhiteBubble({ size, inside }: { size: number; inside: string }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox={BUBBLE_VIEW_BOX}>
      <Path fillRule="evenodd" d={BUBBLE + inside} fill={drawnWhite} />
    </Svg>
  );
}
