import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import type { IconName } from '../../../theme/iconName';
import { palette } from '../../../theme/tokens';
import { onCall } from './callColors';

type Props = {
  icon: IconName;
  text: string;
  iconColor?: string;
  onDark?: boolean;
};

/** A few words about the call. */
export function CallPill({ icon, text, iconColor, onDark = true }: Props) {
  const color = onDark ? onCall.text : palette.neutral900;
  return (
    <View style={[styles.pill, onDark ? styles.onDark : styles.onLight]}>
      <Icon name={icon} size={14} color={iconColor ?? color} />
      <Text
        numberOfLines={2}
        maxFontSizeMultiplier={1.5}
        style={[styles.text, { color }]}
      >
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    maxWidth: '100%',
    minHeight: 30,
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: 18,
  },
  onDark: { backgroundColor: onCall.glass },
  onLight: { backgroundColor: palette.neutral0 },
  text: {
    flexShrink: 1,
    fontSize: 13,
    fontWeight: '700',
    textAlign: 'center',
  },
});
