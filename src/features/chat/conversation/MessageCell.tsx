import { isValidElement, memo, useRef, type ComponentProps } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import { shallow } from 'zustand/shallow';

import { useReadingPlace } from '../../../components/useReadingPlace';
import { isWaiting } from '../../../sync/messageOrder';
import type { MessageRow } from './MessageRow';
import { noteHeight } from './rowHeights';

type Props = ComponentProps<typeof View>;
type RowProps = ComponentProps<typeof MessageRow>;

/** Of the row itself. A separator may stand beside it. */
function rowProps({ children }: Props): RowProps | null {
  const row: unknown = Array.isArray(children) ? children[0] : children;
  return isValidElement<RowProps>(row) ? row.props : null;
}

const OPENED_AT = Date.now();
/** Some months that the page may stay open. */
const AHEAD = 1e8;

/**
 * In tenths of a second, before whatever else stands in the list. What isn't sent yet
 * stands last, whatever time the phone gave it.
 */
const placeOf = (message: RowProps['message']): number =>
  Math.round((Date.parse(message.createdAt) - OPENED_AT) / 100) -
  (isWaiting(message) ? AHEAD / 2 : AHEAD);

/**
 * Where a row stands in the list, which draws all of them anew for each few that it
 * adds. Here only those are where something of their own changed.
 */
export const MessageCell = memo(
  function MessageCell({ onLayout, style, ...props }: Props) {
    const row = rowProps(props);
    const noteLayout = (event: LayoutChangeEvent) => {
      if (row)
        noteHeight(
          row.message.clientMessageId,
          event.nativeEvent.layout.height,
        );
      onLayout?.(event);
    };
    const own = useRef<View>(null);
    const view = row?.foundRef ?? own;
    useReadingPlace(view, row ? placeOf(row.message) : 0);
    return (
      <View
        {...props}
        ref={view}
        testID="message"
        onLayout={noteLayout}
        style={[style, styles.row]}
      />
    );
  },
  (before, now) => shallow(rowProps(before), rowProps(now)),
);

const styles = StyleSheet.create({
  // The list would turn it round for a line between its rows.
  row: { flexDirection: 'column' },
});
