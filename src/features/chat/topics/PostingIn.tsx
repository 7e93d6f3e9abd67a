import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { keepsFocus } from '../../../components/keepsFocus';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';
import type { ChatTopics } from '../openChat/chatTopics';

/** Above the field: the topic that the next message goes to, and the way out. */
export function PostingIn({ topics }: { topics: ChatTopics }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const topic = useStore(topics.store, ({ chosen }) => chosen?.name);
  if (topic === undefined) return null;
  return (
    <View {...keepsFocus} style={styles.bar}>
      <Icon name="pricetag-outline" size={15} color={theme.brand} />
      <Text
        numberOfLines={1}
        style={[
          styles.text,
          { color: theme.brand, fontSize: typography.sizeSm },
        ]}
      >
        {t('conversation', 'postingIn', { topic })}
      </Text>
      <IconButton
        icon="close"
        label={t('conversation', 'allTopics')}
        tint={theme.textSecondary}
        onPress={() => topics.choose(null)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingStart: spacing.lg,
    paddingEnd: spacing.sm,
    marginBottom: -spacing.sm,
  },
  text: { flex: 1, minWidth: 0, fontWeight: '600' },
});
