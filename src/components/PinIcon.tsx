import Svg, { G, Path } from 'react-native-svg';

const SOLID =
  'M8.2 2.5h7.6a1.1 1.1 0 0 1 0 2.2h-.5l.6 5.9c2 1 3.1 2.6 3.1 4.6 0 .6-.4 1-1 1H13v4.6l-1 2-1-2v-4.6H6c-.6 0-1-.4-1-1 0-2 1.1-3.6 3.1-4.6l.6-5.9h-.5a1.1 1.1 0 0 1 0-2.2z';
const OUTLINE =
  'M8.3 3.4h7.4M9.3 3.4l-.7 7.7c-2 .9-3 2.3-3 4.1h12.8c0-1.8-1-3.2-3-4.1l-.7-7.7M12 15.2v6.3';

type Props = { size: number; color: string; solid: boolean };

/** A drawing pin, which the icon font draws as a mere needle. */
export function PinIcon({ size, color, solid }: Props) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <G transform="rotate(40 12 12)">
        {solid ? (
          <Path d={SOLID} fill={color} />
        ) : (
          <Path
            d={OUTLINE}
            fill="none"
            stroke={color}
            strokeWidth={1.7}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        )}
      </G>
    </Svg>
  );
}
