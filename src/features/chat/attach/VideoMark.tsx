import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { radius } from '../../../theme/tokens';

/** In the corner of a small picture that stands for a video. */
export const VideoMark = () => (
  <View style={styles.mark}>
    <Icon name="videocam" size={12} color="#FFFFFF" />
  </View>
);

const styles = StyleSheet.create({
  mark: {
    position: 'absolute',
    start: 3,
    bottom: 3,
    paddingHorizontal: 3,
    borderRadius: radius.xs,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
});
