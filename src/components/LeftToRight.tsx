import { View, type ViewProps } from 'react-native';

/** For what is laid out by its distance from the left edge in every language. */
export function LeftToRight({ style, ...props }: ViewProps) {
  return <View {...props} style={[style, { direction: 'ltr' }]} />;
}
