import { useRef } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import { tint } from '../../theme/themes';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typography } from '../../theme/tokens';
import type { GroupCandidate } from './groupCandidates';

type Props = {
  people: GroupCandidate[];
  onRemove: (person: GroupCandidate) => void;
};

/** Who was chosen so far; a press takes somebody out again. */
export function ChosenPeople({ people, onRemove }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const scroll = useRef<ScrollView>(null);
  const shown = useRef(0);
  if (people.length === 0) return null;
  return (
    <ScrollView
      ref={scroll}
      style={styles.frame}
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
      onContentSizeChange={() => {
        // To whoever was chosen last.
        if (people.length > shown.current)
          scroll.current?.scrollToEnd({ animated: false });
        shown.current = people.length;
      }}
    >
      <View style={styles.chips}>
        {people.map((person) => (
          <Pressable
            key={person.id}
            aria-label={t('groupCreate', 'removeName', { name: person.name })}
            reach={[2, REACH]}
            onPress={() => onRemove(person)}
            style={({ pressed }) => [
              styles.chip,
              { backgroundColor: tint(theme.brand, pressed ? 0.2 : 0.1) },
            ]}
          >
            <Text
              numberOfLines={1}
              style={[styles.name, { color: theme.textPrimary }]}
            >
              {person.name}
            </Text>
            <Icon name="close" size={16} color={theme.brand} />
          </Pressable>
        ))}
      </View>
    </ScrollView>
  );
}

const CHIP = 34;
/** How far above and below a chip a finger may hit it. */
const REACH = 4;
const MOST_LINES = 2.5;

const styles = StyleSheet.create({
  // Whoever chooses fifty people still sees the list.
  frame: {
    flexGrow: 0,
    flexShrink: 0,
    maxHeight: MOST_LINES * (CHIP + spacing.sm),
    marginVertical: -REACH,
  },
  chips: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: spacing.sm,
    paddingVertical: REACH,
  },
  chip: {
    maxWidth: 200,
    minHeight: CHIP,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingStart: 14,
    paddingEnd: 10,
    borderRadius: CHIP / 2,
  },
  name: {
    flexShrink: 1,
    fontSize: typography.sizeSm,
    fontWeight: typography.weightSemibold,
  },
});
