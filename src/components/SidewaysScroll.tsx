import { type ComponentProps, useState } from 'react';
import { ScrollView } from 'react-native-gesture-handler';

/**
 * Scrolls between tabs that a finger moves, too: they would take a quick one from any
 * other row. What fits leaves the finger to them.
 */
export function SidewaysScroll(props: ComponentProps<typeof ScrollView>) {
  const [room, setRoom] = useState(0);
  const [needed, setNeeded] = useState(0);
  return (
    <ScrollView
      {...props}
      horizontal
      scrollEnabled={needed > room}
      onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}
      onContentSizeChange={setNeeded}
    />
  );
}
