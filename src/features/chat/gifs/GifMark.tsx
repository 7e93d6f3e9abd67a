import { StyleSheet, Text, View } from 'react-native';

/** The letters in a small box. */
export const GifMark = ({ color }: { color: string }) => (
  <View aria-hidden style={[styles.box, { borderColor: color }]}>
    <Text allowFontScaling={false} style={[styles.letters, { color }]}>
      GIF
    </Text>
  </View>
);

const styles = StyleSheet.create({
  box: {
    paddingHorizontal: 4,
    borderWidth: 1.7,
    borderRadius: 5,
  },
  letters: { fontSize: 10, lineHeight: 15, fontWeight: '800' },
});
