import { memo, useMemo } from 'react';
import { PixelRatio, StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

import { t } from '../i18n';
import { BrandMark } from './brand/BrandMark';
import { qrCode, type QrCode } from './qrCode';

/** Light modules around the code: cameras need them, and as many again outside. */
const QUIET = 1;
const PLATE = 0.22;

/** Each module covers whole pixels: edges stay sharp, and no lines show between. */
function outline({ modules, runs }: QrCode, size: number): string {
  const pixels = size * PixelRatio.get();
  const cell = Math.floor(pixels / (modules + 2 * QUIET));
  const margin = Math.floor((pixels - cell * modules) / 2);
  const points = (count: number) => count / PixelRatio.get();
  return runs
    .map(({ row, start, length }) => {
      const x = points(margin + start * cell);
      const y = points(margin + row * cell);
      const width = points(length * cell);
      return `M${x} ${y}h${width}v${points(cell)}h${-width}z`;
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
      aria-label={t('misc', 'qrCode')}
      style={[
        styles.centred,
        { width: size, height: size, backgroundColor: background },
      ]}
    >
      <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
        <Path d={outline(code, size)} fill={color} />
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
