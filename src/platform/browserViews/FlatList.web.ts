import TheirFlatList from 'react-native-web/dist/vendor/react-native/FlatList';

import { addUpRows } from './addUpRows';

/** The browser's `FlatList`, which knows where its rows stand. */
export default class FlatList<Item> extends TheirFlatList<Item> {
  componentDidMount() {
    if (this._listRef && !this.props.getItemLayout) addUpRows(this._listRef);
  }
}
