import { FlashList } from '@shopify/flash-list';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';

import { readChats, type Row } from './readRows';

/** The newest chats, as soon as they are read. */
export function BareList() {
  const [rows, setRows] = useState<Row[]>([]);
  useEffect(() => void readChats().then(setRows), []);
  return (
    <View style={{ flex: 1 }}>
      <FlashList
        data={rows}
        renderItem={({ item }) => (
          <View testID="bare-row" style={{ height: 74 }}>
            <Text>{item.title}</Text>
            <Text numberOfLines={1}>{item.text}</Text>
          </View>
        )}
      />
    </View>
  );
}
