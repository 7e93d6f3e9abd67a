import { useEffect, useState } from 'react';
import { Pressable, Text, View } from 'react-native';

import { readMessages, type Row } from './readRows';

/** As many as fill the screen. */
const ROWS = 14;

/** A tap draws messages that are in memory already. */
export function BareChat() {
  const [rows, setRows] = useState<Row[]>([]);
  const [isOpen, setOpen] = useState(false);
  useEffect(() => void readMessages(ROWS).then(setRows), []);
  if (rows.length === 0) return null;
  return (
    <View>
      <Pressable testID="bare-button" onPress={() => setOpen(!isOpen)}>
        <Text>Open or close</Text>
      </Pressable>
      {isOpen &&
        rows.map(({ id, text }) => (
          <View key={id} testID="message" style={{ padding: 8 }}>
            <Text>{text}</Text>
          </View>
        ))}
    </View>
  );
}
