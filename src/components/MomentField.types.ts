import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export type MomentFieldProps = {
  /** What of the moment is chosen; the other part stays. */
  part: 'date' | 'time';
  value: Date;
  onChange: (value: Date) => void;
  /** Days before this one can't be chosen. */
  earliest?: Date;
  label: string;
  /** The chosen part, as a screen reader says it. */
  valueText: string;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
};
