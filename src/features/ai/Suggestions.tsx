import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { BrandMark } from '../../components/brand/BrandMark';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import { textAlignOf } from '../../messages/textDirection';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { isDarkTheme } from '../../theme/themes';
import { radius, spacing, typeStyles, typography } from '../../theme/tokens';

/** The same whatever the application speaks: it shows that both are understood. */
const TRANSLATE = 'ترجم لي هذه الجملة إلى الإنجليزية';

/** Before the first question. */
export function Suggestions({ onAsk }: { onAsk: (question: string) => void }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const suggestions: [IconName, string][] = [
    ['gift-outline', t('assistantScreen', 'suggestBirthday')],
    ['language-outline', TRANSLATE],
    ['airplane-outline', t('assistantScreen', 'suggestTrip')],
    ['bulb-outline', t('assistantScreen', 'suggestExplain')],
  ];
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.page}
    >
      <BrandMark size={72} onDark={isDarkTheme(theme)} />
      <Text
        role="heading"
        style={[
          typeStyles.contentHeading,
          styles.title,
          { color: theme.textPrimary },
        ]}
      >
        {t('nav', 'assistant')}
      </Text>
      <Text style={[styles.tagline, { color: theme.textSecondary }]}>
        {t('assistantScreen', 'tagline')}
      </Text>
      <View style={styles.chips}>
        {suggestions.map(([icon, question]) => (
          <Pressable
            key={icon}
            onPress={() => onAsk(question)}
            style={({ pressed }) => [
              styles.chip,
              {
                borderColor: theme.border,
                backgroundColor: pressed ? theme.selected : theme.surface,
              },
            ]}
          >
            <Icon name={icon} size={18} color={theme.brand} />
            <Text
              style={[
                styles.question,
                { color: theme.textPrimary, textAlign: textAlignOf(question) },
              ]}
            >
              {question}
            </Text>
          </Pressable>
        ))}
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.lg,
  },
  title: { marginTop: spacing.md, textAlign: 'center' },
  tagline: {
    marginTop: spacing.xs,
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
  chips: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: 400,
    gap: spacing.sm,
    marginTop: spacing.xl,
  },
  chip: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderWidth: 1,
    borderRadius: radius.lg,
  },
  question: { flex: 1, fontSize: typography.sizeSm, lineHeight: 20 },
});
