import { View, type ViewProps } from 'react-native';

// Spread, because only the browser's View knows this property.
const directed = { dir: 'ltr' };

export function LeftToRight(props: ViewProps) {
  return <View {...props} {...directed} />;
}
