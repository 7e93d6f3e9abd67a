import Svg, { Path } from 'react-native-svg';

type Props = {
  /** It has arrived. */
  double: boolean;
  color: string;
  size?: number;
};

const SINGLE = 'M2.5 8.6l3.6 3.6L13.6 4.4';
const DOUBLE = 'M1.5 8.6l3.6 3.6L12.6 4.4M10.1 11.6l0.6 0.6L18.2 4.4';

/** How far an own message has come. */
export function MessageTicks({ double, color, size = 16 }: Props) {
  const width = double ? 22 : 16;
  return (
    <Svg
      aria-hidden
      width={(size * width) / 16}
      height={size}
      viewBox={`0 0 ${width} 16`}
    >
      <Path
        d={double ? DOUBLE : SINGLE}
        fill="none"
        stroke={color}
        strokeWidth={1.9}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}
