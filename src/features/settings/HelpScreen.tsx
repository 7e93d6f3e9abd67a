import { useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { ActionTile } from '../../components/ActionTile';
import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { LeftToRight } from '../../components/LeftToRight';
import { LiveRegion } from '../../components/LiveRegion';
import { PressableRow } from '../../components/PressableRow';
import { RowText } from '../../components/RowText';
import { RowDivider, RowTile } from '../../components/RowTile';
import { Screen, ScreenTitle } from '../../components/Screen';
import { SearchInput } from '../../components/SearchInput';
import { SectionHeader } from '../../components/SectionHeader';
import { Unfolding } from '../../components/Unfolding';
import { shareInvite } from '../../services/invite';
import { openOvuLink, OVU_FACEBOOK, OVU_INSTAGRAM } from '../../services/links';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';
import { findAnswers, type HelpAnswer } from './helpAnswers';

type Contact = { name: string; icon: IconName; link: string };

const CONTACTS = [
  { name: 'Instagram', icon: 'logo-instagram', link: OVU_INSTAGRAM },
  { name: 'Facebook', icon: 'logo-facebook', link: OVU_FACEBOOK },
].filter((contact): contact is Contact => Boolean(contact.link));

/** Answers to what people often ask, in English in every language. */
export function HelpScreen() {
  const [search, setSearch] = useState('');
  const [expanded, setExpanded] = useState<string>();
  const answers = findAnswers(search);
  const topics = [...new Set(answers.map(({ topic }) => topic))];

  return (
    <Screen scrollable withKeyboard horizontalPadding>
      <ScreenTitle title="Help" shadow={false} />
      <LeftToRight style={styles.content}>
        <SearchInput
          testID="help-search"
          placeholder="Search help"
          value={search}
          onChangeText={setSearch}
        />
        {search === '' && <Shortcuts />}
        <LiveRegion>
          {answers.length === 0 && <NoAnswers query={search.trim()} />}
        </LiveRegion>
        {topics.map((topic) => (
          <View key={topic}>
            <SectionHeader title={topic.toUpperCase()} />
            <Card>
              {answers
                .filter((answer) => answer.topic === topic)
                .map((answer, index) => (
                  <Answer
                    key={answer.question}
                    {...answer}
                    isFirst={index === 0}
                    isFound={search !== ''}
                    isExpanded={answer.question === expanded}
                    onPress={() =>
                      setExpanded((open) =>
                        open === answer.question ? undefined : answer.question,
                      )
                    }
                  />
                ))}
            </Card>
          </View>
        ))}
        {CONTACTS.length > 0 && (
          <View>
            <SectionHeader title="STILL NEED HELP?" />
            <Card>
              {CONTACTS.map((contact, index) => (
                <ContactRow
                  key={contact.name}
                  {...contact}
                  divider={index < CONTACTS.length - 1}
                />
              ))}
            </Card>
          </View>
        )}
      </LeftToRight>
    </Screen>
  );
}

function Shortcuts() {
  const theme = useTheme();
  const router = useRouter();
  const tile = (label: string, icon: IconName, onPress: () => void) => (
    <ActionTile
      fills
      icon={icon}
      label={label}
      color={theme.brand}
      onPress={onPress}
    />
  );
  return (
    <View style={styles.shortcuts}>
      {tile('Privacy', 'shield-checkmark-outline', () =>
        router.push('/settings/privacy'),
      )}
      {tile('Notifications', 'notifications-outline', () =>
        router.push('/settings/notifications'),
      )}
      {tile('Account', 'person-outline', () =>
        router.push('/settings/account'),
      )}
      {tile('Invite', 'person-add-outline', () => void shareInvite())}
    </View>
  );
}

function NoAnswers({ query }: { query: string }) {
  const theme = useTheme();
  const contacts = CONTACTS.map(({ name }) => name).join(' or ');
  return (
    <Text style={[styles.none, { color: theme.textSecondary }]}>
      No answers for “{query}”.
      {contacts && ` Message us on ${contacts} below.`}
    </Text>
  );
}

type AnswerProps = HelpAnswer & {
  isFirst: boolean;
  /** Searched for, so that it stands open whatever was tapped. */
  isFound: boolean;
  isExpanded: boolean;
  onPress: () => void;
};

function Answer({ question, answer, isFound, ...props }: AnswerProps) {
  const theme = useTheme();
  const isOpen = isFound || props.isExpanded;
  const text = (
    <Text style={[styles.answer, { color: theme.textSecondary }]}>
      {answer}
    </Text>
  );
  return (
    <View
      style={!props.isFirst && [styles.line, { borderColor: theme.divider }]}
    >
      <PressableRow
        aria-expanded={isOpen}
        onPress={props.onPress}
        style={styles.question}
      >
        <Text style={[styles.questionText, { color: theme.textPrimary }]}>
          {question}
        </Text>
        <Icon
          name={isOpen ? 'chevron-up' : 'chevron-down'}
          size={18}
          color={theme.textTertiary}
        />
      </PressableRow>
      {isFound ? text : <Unfolding isOpen={isOpen}>{text}</Unfolding>}
    </View>
  );
}

type ContactRowProps = Contact & { divider: boolean };

function ContactRow({ name, icon, link, divider }: ContactRowProps) {
  const theme = useTheme();
  return (
    <PressableRow
      role="link"
      onPress={() => openOvuLink(link)}
      style={styles.contact}
    >
      <RowTile icon={icon} />
      <RowText label={`Message us on ${name}`} labelSize={15.5} />
      <Icon name="open-outline" size={18} color={theme.textTertiary} />
      {divider && <RowDivider />}
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  content: { gap: spacing.lg, paddingTop: spacing.md },
  shortcuts: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  none: {
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
    padding: spacing.xl,
  },
  line: { borderTopWidth: StyleSheet.hairlineWidth },
  question: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
  },
  questionText: { flex: 1, fontSize: 15.5, fontWeight: '600', lineHeight: 21 },
  answer: {
    fontSize: typography.sizeSm,
    lineHeight: 21,
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.lg,
  },
  contact: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: 10,
    borderRadius: radius.lg,
  },
});
