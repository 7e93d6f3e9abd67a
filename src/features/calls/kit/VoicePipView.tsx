import { StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { nameStyle } from '../../../theme/tokens';
import { CallBackdrop } from './CallBackdrop';
import { onCall } from './callColors';

type Props = {
  name: string;
  url?: string | null;
  /** How long they have been talking, or what they wait for. */
  caption: string;
};

/** A voice call in the small window that the system leaves of the application. */
export const VoicePipView = ({ name, url, caption }: Props) => (
  <View style={styles.window}>
    <CallBackdrop variant="blue" />
    <Avatar name={name} url={url} size={56} />
    <Text numberOfLines={1} style={[styles.name, nameStyle(name, 'bold', 0)]}>
      {name}
    </Text>
    <Text numberOfLines={1} style={styles.caption}>
      {caption}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  window: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    padding: 8,
  },
  name: { marginTop: 4, color: onCall.text, fontSize: 15 },
  caption: {
    color: onCall.textMuted,
    fontSize: 13,
    fontVariant: ['tabular-nums'],
  },
});
