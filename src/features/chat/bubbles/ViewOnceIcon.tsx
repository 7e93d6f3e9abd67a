import Svg, { Circle, Text } from 'react-native-svg';

type Props = { size?: number; color: string; filled?: boolean };

const STROKE = 1.8;
/** Of the ring: the rest is a gap at its top. */
const DRAWN = 0.82;

/** Stands for what can be opened a single time. */
export function ViewOnceIcon({ size = 24, color, filled = false }: Props) {
  const middle = size / 2;
  const ring = middle - 1.5;
  const around = 2 * Math.PI * ring;
  return (
    <Svg aria-hidden width={size} height={size}>
      <Circle
        cx={middle}
        cy={middle}
        r={ring}
        fill={filled ? color : 'none'}
        stroke={color}
        strokeWidth={STROKE}
        strokeLinecap="round"
        strokeDasharray={[around * DRAWN, around * (1 - DRAWN)]}
        transform={`rotate(-60 ${middle} ${middle})`}
      />
      <Text
        x={middle}
        y={middle + 0.17 * size}
        fontSize={0.5 * size}
        fontWeight="700"
        textAnchor="middle"
        fill={filled ? '#FFFFFF' : color}
      >
        1
      </Text>
    </Svg>
  );
}
