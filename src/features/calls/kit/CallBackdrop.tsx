import { LinearGradient } from 'expo-linear-gradient';
import { useId, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, Ellipse, RadialGradient, Stop } from 'react-native-svg';

import { useFace } from '../../../components/useFace';
import { BlurredFace } from './BlurredFace';
import { CALL_COLORS } from './callColors';

/** Where it lies and how far it reaches, in parts of the screen. */
type Halo = {
  x: number;
  y: number;
  across: number;
  down: number;
  color: string;
  strength: number;
};

const percent = (part: number) => `${100 * part}%`;

function Halos({ halos }: { halos: readonly Halo[] }) {
  const id = useId();
  return (
    <Svg width="100%" height="100%" style={StyleSheet.absoluteFill}>
      {halos.map(({ color, strength, x, y, across, down }, index) => (
        <Defs key={index}>
          <RadialGradient id={`${id}${index}`} cx="50%" cy="50%" r="50%">
            <Stop offset="0" stopColor={color} stopOpacity={strength} />
            <Stop offset="0.5" stopColor={color} stopOpacity={strength * 0.4} />
            <Stop offset="1" stopColor={color} stopOpacity={0} />
          </RadialGradient>
        </Defs>
      ))}
      {halos.map(({ x, y, across, down }, index) => (
        <Ellipse
          key={index}
          cx={percent(x)}
          cy={percent(y)}
          rx={percent(across)}
          ry={percent(down)}
          fill={`url(#${id}${index})`}
        />
      ))}
    </Svg>
  );
}

type Colors = readonly [string, string, ...string[]];

/** Behind everything, from edge to edge. */
const Ground = (props: { colors: Colors; children: ReactNode }) => (
  <View aria-hidden style={[StyleSheet.absoluteFill, styles.ground]}>
    <LinearGradient colors={props.colors} style={StyleSheet.absoluteFill} />
    {props.children}
  </View>
);

const grounds = {
  dark: {
    colors: ['#1D1B5C', '#111038', '#080A22'],
    halos: [
      {
        x: 0.85,
        y: 0.08,
        across: 0.8,
        down: 0.4,
        color: '#6E6AF5',
        strength: 0.4,
      },
      {
        x: 0.05,
        y: 0.75,
        across: 0.8,
        down: 0.45,
        color: '#3A36DB',
        strength: 0.35,
      },
    ],
  },
  blue: {
    colors: [CALL_COLORS.blueTop, CALL_COLORS.blueMid, CALL_COLORS.blueBottom],
    halos: [
      {
        x: 0.9,
        y: 0.05,
        across: 0.85,
        down: 0.4,
        color: '#8B88FF',
        strength: 0.5,
      },
      {
        x: 0.05,
        y: 0.85,
        across: 0.8,
        down: 0.4,
        color: '#5652E0',
        strength: 0.45,
      },
    ],
  },
  light: {
    colors: ['#FFFFFF', '#F3F3FD', '#E6E5FB'],
    halos: [
      {
        x: 0.9,
        y: 0.05,
        across: 0.8,
        down: 0.4,
        color: '#CBC9F6',
        strength: 0.7,
      },
      {
        x: 0.05,
        y: 0.85,
        across: 0.8,
        down: 0.4,
        color: '#DAD8FA',
        strength: 0.8,
      },
    ],
  },
} satisfies Record<string, { colors: Colors; halos: Halo[] }>;

type BackdropProps = {
  variant: keyof typeof grounds;
  /** Whose picture shines through the dark one. */
  imageUrl?: string | null;
};

export function CallBackdrop({ variant, imageUrl }: BackdropProps) {
  const face = useFace(variant === 'dark' ? imageUrl : null);
  const { colors, halos } = grounds[variant];
  return (
    <Ground colors={colors}>
      {face ? (
        <>
          <BlurredFace uri={face.uri} blur={24} />
          <View style={[StyleSheet.absoluteFill, styles.scrim]} />
        </>
      ) : (
        <Halos halos={halos} />
      )}
    </Ground>
  );
}

// White words have to stand out from the whitest picture, above and below.
const SCRIM = [
  'rgba(8,9,40,0.56)',
  'rgba(8,9,40,0.5)',
  'rgba(8,9,40,0.3)',
  'rgba(8,9,40,0.56)',
  'rgba(6,7,30,0.88)',
] as const;
const SCRIM_AT = [0, 0.2, 0.4, 0.66, 1] as const;

/** Around whoever has no picture. */
const GLOW: Halo[] = [
  { x: 0.5, y: 0.42, across: 1, down: 0.42, color: '#6E6AF5', strength: 0.75 },
  { x: 0.95, y: 0, across: 0.8, down: 0.35, color: '#8B88FF', strength: 0.5 },
  { x: 0, y: 0.85, across: 0.8, down: 0.35, color: '#3A36DB', strength: 0.6 },
];

/** The room in which two people talk: all of it is the other one's picture. */
export function CallImmersiveBackdrop(props: { imageUrl?: string | null }) {
  const face = useFace(props.imageUrl);
  return (
    <Ground colors={grounds.dark.colors}>
      {face ? <BlurredFace uri={face.uri} blur={48} /> : <Halos halos={GLOW} />}
      <LinearGradient
        colors={SCRIM}
        locations={SCRIM_AT}
        style={StyleSheet.absoluteFill}
      />
    </Ground>
  );
}

const styles = StyleSheet.create({
  ground: { overflow: 'hidden', pointerEvents: 'none' },
  scrim: { backgroundColor: 'rgba(8,10,34,0.62)' },
});
