import { StyleSheet } from 'react-native';

import { Icon } from '../../../components/Icon';

/** The handset as it lies on its fork. */
export const HangUpIcon = ({ size }: { size: number }) => (
  <Icon name="call" size={size} color="#FFFFFF" style={styles.down} />
);

const styles = StyleSheet.create({
  down: { transform: [{ rotate: '135deg' }] },
});
