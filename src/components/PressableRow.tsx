import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { Pressable, type PressableProps } from './Pressable';

type Props = Omit<PressableProps, 'style' | 'children'> & {
  style: StyleProp<ViewStyle>;
  children?: ReactNode;
};

/** A row whose ground shows that it is pressed. Without `onPress` it is only read. */
export function PressableRow({ style, children, ...props }: Props) {
  const theme = useTheme();
  if (!props.onPress)
    return (
      <View testID={props.testID} style={style}>
        {children}
      </View>
    );
  return (
    <Pressable
      {...props}
      style={({ pressed }) => [
        style,
        pressed && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      {children}
    </Pressable>
  );
}
