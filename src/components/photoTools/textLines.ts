import type { TextProps } from 'react-native';

/** `width`: of the longest one. */
export type OnLines = (lines: string[], width: number) => void;

/** For a text that has to tell where its lines break. */
export const tellsLines = (
  onLines: OnLines,
): Pick<TextProps, 'onTextLayout' | 'textBreakStrategy'> => ({
  // The others break elsewhere in a narrower box.
  textBreakStrategy: 'simple',
  onTextLayout: ({ nativeEvent: { lines } }) =>
    onLines(
      lines.map(({ text }) => text.trim()),
      Math.max(...lines.map(({ width }) => width)),
    ),
});
