import { FlashList } from '@shopify/flash-list';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';

import { readMessages, type Row } from './readRows';

/** Messages in memory, to scroll through. */
export function BareHistory() {
  const [rows, setRows] = useState<Row[]>([]);
  useEffect(() => void readMessages(5_000).then(setRows), []);
  return (
    <View style={{ flex: 1 }}>
      <FlashList
        data={rows}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <View testID="message" style={{ padding: 8 }}>
            <Text>{item.text}</Text>
          </View>
        )}
      />
    </View>
  );
}
