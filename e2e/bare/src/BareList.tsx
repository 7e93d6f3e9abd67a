import { FlashList } from '@shopify/flash-list';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';

import type { Row } from './readRows';

/** The newest chats, as soon as they are read. */
export function BareList({ read }: { read: () => Promise<Row[]> }) {
  const [rows, setRows] = useState<Row[]>([]);
  useEffect(() => void read().then(setRows), [read]);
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
