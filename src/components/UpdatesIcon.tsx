import Svg, { Circle, Path } from 'react-native-svg';

/** A mast that sends out waves; heavier when its tab is open. */
export function UpdatesIcon(props: { color: string; open: boolean }) {
  const { color, open } = props;
  const line = {
    stroke: color,
    strokeWidth: open ? 2.1 : 1.6,
    strokeLinecap: 'round',
    fill: 'none',
  } as const;
  return (
    <Svg aria-hidden width={24} height={24} viewBox="0 0 24 24">
      <Path d="M8.75 14.25A4.6 4.6 0 1 1 15.25 14.25" {...line} />
      <Path d="M6.34 16.66A8 8 0 1 1 17.66 16.66" {...line} />
      <Circle cx={12} cy={11} r={open ? 2.3 : 1.8} fill={color} />
      <Path d="M12 12.8V20.5" {...line} />
    </Svg>
  );
}
