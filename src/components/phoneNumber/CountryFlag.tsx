import { StyleSheet, Text, View } from 'react-native';

import { flagEmoji } from './countries';

/** Emoji fonts still draw this country's former flag. */
const DRAWN = 'SY';

export function CountryFlag({ iso, size }: { iso: string; size: number }) {
  if (iso !== DRAWN)
    return (
      <Text aria-hidden style={{ fontSize: size }}>
        {flagEmoji(iso)}
      </Text>
    );
  const width = Math.round(size * 1.2);
  const stripe = Math.round((width * 2) / 9);
  return (
    <View
      role="img"
      aria-label="Syria flag"
      style={[styles.flag, { width, height: stripe * 3 }]}
    >
      <View style={{ height: stripe, backgroundColor: '#007A3D' }} />
      <View style={[styles.stars, { height: stripe }]}>
        {[1, 2, 3].map((star) => (
          <Text
            key={star}
            style={[
              styles.star,
              { fontSize: stripe * 0.95, lineHeight: stripe },
            ]}
          >
            ★
          </Text>
        ))}
      </View>
      <View style={{ height: stripe, backgroundColor: '#000000' }} />
    </View>
  );
}

const styles = StyleSheet.create({
  flag: { borderRadius: 2, overflow: 'hidden' },
  stars: {
    flexDirection: 'row',
    justifyContent: 'center',
    backgroundColor: '#FFFFFF',
  },
  star: { color: '#CE1126' },
});
