import { Image } from 'expo-image';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { tint } from '../../theme/themes';
import { radius, spacing, typography } from '../../theme/tokens';

type Props = {
  label: string;
  /** What to look out for, until there is a photo. */
  hint: string;
  photo: string | null;
  onPress: () => void;
  testID: string;
};

/** One photo of a request, or the place for it. */
export function PhotoSlot({ label, hint, photo, ...pressable }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <Pressable
      {...pressable}
      style={({ pressed }) => [
        styles.slot,
        {
          backgroundColor: theme.surface,
          borderColor: photo ? theme.brand : theme.border,
        },
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.tile, { backgroundColor: tint(theme.brand, 0.08) }]}>
        {photo ? (
          <Image
            source={{ uri: photo }}
            contentFit="cover"
            // No copy of a document stays on the phone.
            cachePolicy="none"
            style={StyleSheet.absoluteFill}
          />
        ) : (
          <Icon name="camera-outline" size={26} color={theme.brand} />
        )}
      </View>
      <View style={styles.words}>
        <Text style={[styles.label, { color: theme.textPrimary }]}>
          {label}
        </Text>
        <Text style={[styles.hint, { color: theme.textSecondary }]}>
          {photo ? t('verifyScreen', 'tapToChange') : hint}
        </Text>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  slot: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radius.lg,
    borderWidth: 1.5,
    borderStyle: 'dashed',
  },
  pressed: { opacity: 0.7 },
  tile: {
    width: 64,
    height: 64,
    borderRadius: radius.md,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  words: { flex: 1, gap: spacing.xxs },
  label: { fontSize: typography.sizeMd, fontWeight: '600' },
  hint: { fontSize: typography.sizeSm, lineHeight: 20 },
});
