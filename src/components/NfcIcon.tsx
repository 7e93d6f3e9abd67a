import Svg, { Path, Rect } from 'react-native-svg';

/** A phone and the waves beside it. */
export function NfcIcon(props: { size?: number; color: string }) {
  const { size = 22, color } = props;
  const line = {
    stroke: color,
    strokeWidth: 1.9,
    strokeLinecap: 'round',
    fill: 'none',
  } as const;
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <Rect x={3} y={2.5} width={10} height={19} rx={2.4} {...line} />
      <Path d="M6.6 18.2H9.4" {...line} />
      <Path d="M15.6 9.4a3.4 3.4 0 0 1 0 5.2" {...line} />
      <Path d="M18 7.2a6.6 6.6 0 0 1 0 9.6" {...line} />
      <Path d="M20.4 5a9.8 9.8 0 0 1 0 14" {...line} />
    </Svg>
  );
}
