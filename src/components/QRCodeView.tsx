import { memo, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

import { BrandMark } from './brand/BrandMark';
import { qrCode, type QrCode } from './qrCode';

/** Light modules around the code, without which no camera finds it. */
const QUIET = 2;
/** Rows and runs overlap a little, or fine lines would show between them. */
const OVERLAP = 0.5;
const PLATE = 0.22;

function outline({ runs }: QrCode, cell: number): string {
  return runs
    .map(({ row, start, length }) => {
      const width = length * cell + OVERLAP;
      const height = cell + OVERLAP;
      const x = (QUIET + start) * cell;
      const y = (QUIET + row) * cell;
      return `M${x} ${y}h${width}v${height}h${-width}z`;
    })
    .join('');
}

type Props = {
  value: string;
  size: number;
  color?: string;
  background?: string;
  /** The brand's mark in the middle. */
  withLogo?: boolean;
};

/** The same in both themes: cameras want dark on light. */
export const QRCodeView = memo(function QRCodeView({
  value,
  size,
  color = '#02072D',
  background = '#FFFFFF',
  withLogo = true,
}: Props) {
  const code = useMemo(() => qrCode(value, withLogo), [value, withLogo]);
  const plate = size * PLATE;
  return (
    <View
      accessible
      role="img"
      aria-label="QR code"
      style={[
        styles.centred,
        { width: size, height: size, backgroundColor: background },
      ]}
    >
      <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
        <Path
          d={outline(code, size / (code.modules + 2 * QUIET))}
          fill={color}
        />
      </Svg>
      {withLogo && (
        <View
          style={[
            styles.centred,
            {
              width: plate,
              height: plate,
              borderRadius: plate * PLATE,
              backgroundColor: background,
            },
          ]}
        >
          <BrandMark size={plate * 0.84} />
        </View>
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  centred: { alignItems: 'center', justifyContent: 'center' },
});
