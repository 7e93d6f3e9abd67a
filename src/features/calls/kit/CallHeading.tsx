import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { nameStyle, typography } from '../../../theme/tokens';
import { onCall } from './callColors';

/** The other one's name, and below it what happens. */
export const CallHeading = (props: { name: string; children: ReactNode }) => (
  <View style={styles.heading}>
    <Text
      role="heading"
      numberOfLines={1}
      maxFontSizeMultiplier={1.4}
      style={[styles.name, nameStyle(props.name, 'bold', -0.5)]}
    >
      {props.name}
    </Text>
    {props.children}
  </View>
);

const styles = StyleSheet.create({
  heading: { alignItems: 'center', gap: 4, paddingHorizontal: 24 },
  name: {
    maxWidth: '100%',
    color: onCall.text,
    fontSize: typography.sizeXxl,
    textAlign: 'center',
  },
});
