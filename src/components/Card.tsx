import type { ReactNode } from 'react';
import { View, type StyleProp, type ViewStyle } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { radius, shadows } from '../theme/tokens';

/** Holds rows that belong together; its corners cut what they reach. */
export function Card(props: {
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
}) {
  const theme = useTheme();
  return (
    <View
      style={[
        {
          backgroundColor: theme.surface,
          borderRadius: radius.lg,
          overflow: 'hidden',
        },
        shadows.subtle,
        props.style,
      ]}
    >
      {props.children}
    </View>
  );
}
