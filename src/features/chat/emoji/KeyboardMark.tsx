import Svg, { Path, Rect } from 'react-native-svg';

/** A keyboard: keys in two rows and the space bar. */
export const KeyboardMark = ({ color }: { color: string }) => (
  <Svg
    aria-hidden
    width={24}
    height={24}
    fill="none"
    stroke={color}
    strokeWidth={1.7}
    strokeLinecap="round"
  >
    <Rect x={2.5} y={5.5} width={19} height={13} rx={2.5} />
    <Path d="M6 9.2h.01M9 9.2h.01M12 9.2h.01M15 9.2h.01M18 9.2h.01M6 12.2h.01M9 12.2h.01M12 12.2h.01M15 12.2h.01M18 12.2h.01M8.5 15.3h7" />
  </Svg>
);
