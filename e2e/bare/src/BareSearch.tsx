import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';

import { findTexts, type Row } from './readRows';

/** As many as fill the screen. */
const ROWS = 14;

/** Looks through the newest texts of all chats, without waiting for a pause. */
export function BareSearch() {
  const [rows, setRows] = useState<Row[]>([]);
  const search = async (word: string) =>
    setRows(word === '' ? [] : await findTexts(word, ROWS));
  return (
    <View>
      <TextInput onChangeText={search} />
      {rows.map(({ id, text }) => (
        <View key={id} testID="bare-hit" style={{ padding: 8 }}>
          <Text>{text}</Text>
        </View>
      ))}
    </View>
  );
}
