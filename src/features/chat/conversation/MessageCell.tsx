import { isValidElement, memo, type ComponentProps } from 'react';
import { View } from 'react-native';
import { shallow } from 'zustand/shallow';

import { useRowLayout } from './rowLayout';

type Props = ComponentProps<typeof View>;

/** Of the row itself. A separator may stand beside it. */
function rowProps({ children }: Props): unknown {
  const row: unknown = Array.isArray(children) ? children[0] : children;
  return isValidElement(row) ? row.props : row;
}

/**
 * Where a row stands in the list, which draws all of them anew for each few that it
 * adds. Here only those are where something of their own changed.
 */
export const MessageCell = memo(
  function MessageCell({ onLayout, ...props }: Props) {
    return <View {...props} {...useRowLayout(onLayout)} />;
  },
  (before, now) => shallow(rowProps(before), rowProps(now)),
);
