import type { TextProps } from 'react-native';

/** For a text that has to tell where its lines break. */
export const tellsLines = (
  onLines: (lines: string[]) => void,
): Pick<TextProps, 'onTextLayout'> => ({
  onTextLayout: ({ nativeEvent: { lines } }) =>
    onLines(lines.map(({ text }) => text.trim())),
});
