import type { ReactElement, ReactNode } from 'react';
import TheirCell, {
  type CellProps,
  type CellState,
} from 'react-native-web/dist/vendor/react-native/VirtualizedList/VirtualizedListCellRenderer';

/** The list makes this one anew each time, and it always does the same. */
const ALIKE = 'onCellFocusCapture';

/** A list asks all of its cells with each few that it adds. These know themselves. */
export default class Cell extends TheirCell {
  static getDerivedStateFromProps(
    props: CellProps,
    state: CellState,
  ): CellState | null {
    return state.separatorProps.leadingItem === props.item
      ? null
      : TheirCell.getDerivedStateFromProps(props, state);
  }

  shouldComponentUpdate(props: CellProps, state: CellState): boolean {
    return (
      state !== this.state ||
      Object.keys(props).some(
        (name) => name !== ALIKE && props[name] !== this.props[name],
      )
    );
  }

  /**
   * Without what tells the cell's key to lists in it that scroll the same way: there
   * are none.
   */
  render(): ReactNode {
    const withKey = super.render() as ReactElement<{ children: ReactNode }>;
    return withKey.props.children;
  }
}
