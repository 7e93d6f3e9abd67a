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
}
