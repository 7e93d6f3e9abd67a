import type { ComponentProps, RefObject } from 'react';
import { View } from 'react-native';

import { useReadingPlace } from './useReadingPlace';

type Props = Omit<ComponentProps<typeof View>, 'ref'> & {
  ref: RefObject<View | null>;
  index: number;
};

/** Where a row stands in a list that reuses its rows. */
export function ListCell({ index, ...props }: Props) {
  useReadingPlace(props.ref, index);
  return <View {...props} />;
}
