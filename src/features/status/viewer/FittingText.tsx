import { useState } from 'react';
import { StyleSheet, Text, type TextStyle } from 'react-native';

/** Smaller letters than this share of the usual ones can't be read. */
const SMALLEST = 0.3;

type Props = {
  children: string;
  fontSize: number;
  lineHeight: number;
  /** How high it may be. */
  room: number;
  style?: TextStyle;
  onFit?: () => void;
};

/** Takes smaller letters until all lines have room, however large the phone's are. */
export const FittingText = (props: Props) => (
  // With more or less room it begins anew.
  <Fitting key={props.room} {...props} />
);

function Fitting({
  children,
  fontSize,
  lineHeight,
  room,
  style,
  onFit,
}: Props) {
  const [scale, setScale] = useState(1);
  const [fits, setFits] = useState(false);
  return (
    <Text
      onLayout={({ nativeEvent: { layout } }) => {
        if (layout.height > room && scale > SMALLEST) {
          // Half the size takes a quarter of the room.
          const smaller = Math.sqrt(room / layout.height);
          setScale(Math.max(SMALLEST, scale * Math.min(0.97, smaller)));
          return;
        }
        setFits(true);
        if (!fits) onFit?.();
      }}
      style={[
        styles.text,
        style,
        {
          fontSize: fontSize * scale,
          lineHeight: lineHeight * scale,
          opacity: fits ? 1 : 0,
        },
        // Of a hundred lines the first are shown.
        scale === SMALLEST && { maxHeight: room, overflow: 'hidden' },
      ]}
    >
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { color: '#FFFFFF', textAlign: 'center' },
});
