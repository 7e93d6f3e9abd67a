import { StyleSheet, View, type ViewProps } from 'react-native';
import { useStore } from 'zustand';

import { type ChatRecorder, hasBar } from './chatRecorder';

type Props = ViewProps & { recorder: ChatRecorder };

/**
 * Stays where it is while a recording has its bar, so that nothing moves: only
 * unseen and out of reach.
 */
export function Coverable({ recorder, style, ...props }: Props) {
  const isCovered = useStore(recorder.store, hasBar);
  return (
    <View
      {...props}
      aria-hidden={isCovered}
      style={[style, isCovered && styles.covered]}
    />
  );
}

const styles = StyleSheet.create({
  covered: { opacity: 0, pointerEvents: 'none' },
});
