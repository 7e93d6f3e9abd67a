import TheirFlatList from 'react-native-web/dist/vendor/react-native/FlatList';

import { moveFrames } from './moveFrames';

/**
 * The browser's `FlatList`. The package learns where a row stands when that is
 * drawn, and forgets it once the row has another number: with each item that came
 * before them it drew hundreds of rows again to find its place.
 */
export default class FlatList<Item> extends TheirFlatList<Item> {
  render() {
    const { data, getItemLayout } = this.props;
    const list = this._listRef;
    if (list && !getItemLayout && data !== list.props.data)
      moveFrames(
        list,
        Array.from({ length: this._getItemCount(data) }, (_, index) =>
          this._keyExtractor(this._getItem(data, index), index),
        ),
      );
    return super.render();
  }
}
