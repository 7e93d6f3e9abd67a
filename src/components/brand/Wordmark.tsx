import Svg, { Path } from 'react-native-svg';

import { palette } from '../../theme/tokens';
import { drawnWhite } from '../forcedColors';
import {
  BRAND_LOGO_ASPECT,
  NAME_INITIAL,
  NAME_REST,
  NAME_VIEW_BOX,
} from './shapes';

/** The brand's name. Where it is drawn says what it is to screen readers. */
export function Wordmark(props: { height: number; onDark?: boolean }) {
  const { height, onDark = false } = props;
  return (
    <Svg
      aria-hidden
      width={Math.round(height * BRAND_LOGO_ASPECT)}
      height={height}
      viewBox={NAME_VIEW_BOX}
      // Smaller where there is no room.
      preserveAspectRatio="xMinYMid meet"
      style={{ maxWidth: '100%' }}
    >
      <Path d={NAME_INITIAL} fill={onDark ? drawnWhite : palette.brand600} />
      <Path d={NAME_REST} fill={onDark ? drawnWhite : palette.neutral900} />
    </Svg>
  );
}
