import { Redirect } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { ActionTile } from '../../components/ActionTile';
import { Avatar } from '../../components/Avatar';
import { AvatarStage } from '../../components/AvatarStage';
import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { LongPage } from '../../components/LongPage';
import { formatPhone } from '../../components/phoneNumber/phoneNumbers';
import { Pressable } from '../../components/Pressable';
import { Screen, ScreenTitle } from '../../components/Screen';
import { SheetRow } from '../../components/SheetRow';
import { usePaneWidth } from '../../components/splitView';
import { VerifiedBadge } from '../../components/VerifiedBadge';
import { t, useTranslation } from '../../i18n';
import { clipboard } from '../../platform/clipboard';
import { useAuthStore } from '../../services/authStore';
import { showToast } from '../../store/toasts';
import { useTheme } from '../../theme/ThemeProvider';
import { nameStyle, spacing, typography } from '../../theme/tokens';
import { digitsOf } from '../../utils/digits';
import { leftToRight } from '../../utils/leftToRight';
import { SharedInChat } from '../chat/shared/SharedInChat';
import { askToBlock, unblock } from '../people/blocking';
import { openReportFlow } from '../people/reportFlow';
import { useIsBlocked } from '../people/useIsBlocked';
import { useReachPerson } from '../people/useReachPerson';
import { openSafetyCheck } from '../security/openSafetyCheck';
import { ContactNameDialog } from './ContactNameDialog';
import { type Person, usePerson } from './usePerson';

const WIDEST = 520;

type Props = {
  /** The person's. */
  id: string;
  /** The direct chat with them, when the screen was opened from it. */
  conversationId?: string;
};

/** Somebody, what the two shared, and what can be done about them. */
export function ContactScreen(props: Props) {
  const isOwn = useAuthStore(({ session }) => session?.user.id === props.id);
  // Nobody writes to themself, or blocks themself.
  if (isOwn) return <Redirect href="/profile" />;
  return (
    <Screen toTheEdge>
      <Contact key={props.id} {...props} />
    </Screen>
  );
}

function Contact({ id, conversationId }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const width = Math.min(usePaneWidth(), WIDEST) - 2 * spacing.lg;
  const { person, isSaved, setIsSaved } = usePerson(id);
  const { openingId, openChat, callPerson } = useReachPerson();
  const [isNaming, setIsNaming] = useState(false);

  if (person === null) return <ScreenTitle title="" />;
  const { profile, savedName } = person;
  const name = savedName ?? profile?.displayName;
  const chat = conversationId ?? person.conversationId;
  const whom = {
    id,
    name: name ?? '',
    avatarUrl: profile?.avatarUrl ?? null,
  };
  const isOutOfReach = profile === null || openingId !== null;
  return (
    <>
      <ScreenTitle title={name || t('nav', 'contact')} />
      <LongPage contentContainerStyle={styles.page}>
        <WhoItIs id={id} name={name} person={person} />
        <View style={styles.tiles}>
          <ActionTile
            icon="chatbubble-outline"
            label={t('people', 'message')}
            color={theme.brand}
            disabled={isOutOfReach}
            onPress={() => void openChat(whom)}
          />
          <ActionTile
            icon="call-outline"
            label={t('people', 'call')}
            color={theme.brand}
            disabled={isOutOfReach}
            onPress={() => void callPerson(whom, 'audio')}
          />
          <ActionTile
            icon="videocam-outline"
            label={t('people', 'video')}
            color={theme.brand}
            disabled={isOutOfReach}
            onPress={() => void callPerson(whom, 'video')}
          />
          <ActionTile
            icon={isSaved ? 'create-outline' : 'person-add-outline'}
            label={t('people', isSaved ? 'editName' : 'save')}
            color={theme.brand}
            disabled={isSaved === undefined}
            onPress={() => setIsNaming(true)}
          />
        </View>
        <SharedInChat conversationId={chat} width={width} />
        <Safety id={id} name={name} conversationId={chat} />
      </LongPage>
      <ContactNameDialog
        visible={isNaming}
        userId={id}
        name={name ?? ''}
        isSaved={isSaved === true}
        onSaved={setIsSaved}
        onClose={() => setIsNaming(false)}
      />
    </>
  );
}

type Named = { id: string; name: string | undefined };

function WhoItIs({ id, name, person }: Named & { person: Person }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { profile, phone } = person;
  const shown = name || t('nav', 'contact');
  return (
    <View style={styles.who}>
      <AvatarStage size={104}>
        <Avatar name={name} url={profile?.avatarUrl} size={104} />
      </AvatarStage>
      <View style={styles.nameLine}>
        <Text
          numberOfLines={1}
          style={[
            styles.name,
            nameStyle(shown, 'bold', -0.3),
            { color: theme.textPrimary },
          ]}
        >
          {shown}
        </Text>
        <VerifiedBadge userId={id} size={20} />
      </View>
      {phone && <PhoneNumber phone={phone} />}
      {profile?.username ? (
        <Text style={[styles.line, { color: theme.textSecondary }]}>
          {leftToRight(`@${profile.username}`)}
        </Text>
      ) : null}
      {profile?.bio?.trim() ? (
        <Text style={[styles.about, { color: theme.textPrimary }]}>
          {profile.bio.trim()}
        </Text>
      ) : null}
    </View>
  );
}

function PhoneNumber({ phone }: { phone: string }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const value = formatPhone(phone);
  return (
    <Pressable
      aria-label={t('misc', 'copyValue', { value })}
      reach={[12, 6]}
      onPress={() => void copyPhone(phone)}
      style={({ pressed }) => [styles.phone, pressed && styles.pressed]}
    >
      <Icon name="call-outline" size={16} color={theme.textSecondary} />
      <Text style={[styles.line, { color: theme.textPrimary }]}>
        {leftToRight(value)}
      </Text>
      <Icon name="copy-outline" size={16} color={theme.brand} />
    </Pressable>
  );
}

async function copyPhone(phone: string): Promise<void> {
  if (await clipboard.writeTextAsync(`+${digitsOf(phone)}`))
    showToast(t('contactInfo', 'phoneCopied'), 'success');
}

type SafetyProps = Named & { conversationId: string | null };

function Safety({ id, name = '', conversationId }: SafetyProps) {
  const { t } = useTranslation();
  const isBlocked = useIsBlocked(id);
  const person = { id, name: name || t('contactInfo', 'thisPerson') };
  return (
    <Card style={styles.safety}>
      <SheetRow
        icon="finger-print-outline"
        label={t('groupInfo', 'verifyCode')}
        onPress={() => void openSafetyCheck(person)}
      />
      <SheetRow
        destructive
        icon={isBlocked ? 'checkmark-circle-outline' : 'ban-outline'}
        label={t('people', isBlocked ? 'unblockName' : 'blockName', { name })}
        onPress={() => (isBlocked ? void unblock(person) : askToBlock(person))}
      />
      <SheetRow
        destructive
        icon="thumbs-down-outline"
        label={t('people', 'reportName', { name })}
        onPress={() =>
          openReportFlow({
            reportedUserId: id,
            name: person.name,
            conversationId: conversationId ?? undefined,
          })
        }
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  page: {
    width: '100%',
    maxWidth: WIDEST,
    alignSelf: 'center',
    gap: spacing.xl,
    padding: spacing.lg,
  },
  who: { alignItems: 'center', gap: spacing.xs },
  nameLine: {
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    marginTop: spacing.md,
  },
  name: { flexShrink: 1, fontSize: typography.sizeXl },
  line: { fontSize: 15 },
  phone: {
    minHeight: 32,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
  },
  pressed: { opacity: 0.6 },
  about: {
    marginTop: spacing.xs,
    fontSize: 15,
    lineHeight: 21,
    textAlign: 'center',
  },
  tiles: { flexDirection: 'row', justifyContent: 'center', gap: spacing.md },
  safety: { paddingVertical: spacing.xs },
});
