import { useEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';

import { AnimatedPressable } from '../../../components/AnimatedPressable';
import { Icon } from '../../../components/Icon';
import { LiveRegion } from '../../../components/LiveRegion';
import { Screen } from '../../../components/Screen';
import { useGoBack } from '../../../components/useGoBack';
import { useStableCallback } from '../../../components/useStableCallback';
import { readMembership } from '../../../database/dao/membershipDao';
import { useTranslation } from '../../../i18n';
import { fetchYoutubeTitle, knownTitle } from '../../../messages/videoService';
import { parseYoutubeId } from '../../../messages/watchInvite';
import { useAuthStore } from '../../../services/authStore';
import { followChat } from '../../../services/chatChanges';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../../theme/tokens';
import { type Flying, FlyingReactions } from './FlyingReactions';
import { inviteToWatch } from './inviteToWatch';
import { LinkRow } from './LinkRow';
import { REACTIONS, type WatchReaction } from './watchChannel';
import { WatchSession } from './watchSession';
import { WatchStage } from './WatchStage';

/** Besides the newest. */
const MOST_FLYING = 12;
/** The rest of a window that is wider than high is for what stands below. */
const HIGHEST_STAGE = 0.6;

type Props = {
  /** The chat's. */
  id: string;
  /** A link or an id to begin with. */
  video?: string;
};

/** One video for everybody of a chat who has this open. */
export function WatchTogetherScreen({ id, video }: Props) {
  const { t } = useTranslation();
  const userId = useAuthStore(({ session }) => session?.user.id ?? '');
  const name =
    useAuthStore(({ profile }) => profile?.displayName) ||
    t('bubble', 'someone');
  return (
    <Together
      key={`${id} ${userId}`}
      conversationId={id}
      userId={userId}
      name={name}
      video={video}
    />
  );
}

type TogetherProps = {
  conversationId: string;
  userId: string;
  name: string;
  video: string | undefined;
};

let lastKey = 0;

function Together({ conversationId, userId, name, video }: TogetherProps) {
  const { t } = useTranslation();
  const theme = useTheme();
  const window = useWindowDimensions();
  const height = Math.min(
    Math.round((window.width * 9) / 16),
    Math.round(window.height * HIGHEST_STAGE),
  );
  const [flying, setFlying] = useState<Flying[]>([]);
  const throwUp = useStableCallback((reaction: WatchReaction) => {
    const place = 0.2 + 0.6 * Math.random();
    const key = (lastKey += 1);
    setFlying((before) => [
      ...before.slice(-MOST_FLYING),
      { ...reaction, key, place },
    ]);
  });
  const land = useStableCallback((key: number) =>
    setFlying((before) => before.filter((one) => one.key !== key)),
  );

  const [session] = useState(
    () =>
      new WatchSession({
        conversationId,
        userId,
        name,
        onReaction: throwUp,
      }),
  );
  useEffect(() => session.start(), [session]);
  const invitedTo = parseYoutubeId(video ?? '');
  useEffect(() => {
    if (invitedTo !== null) session.offer(invitedTo);
  }, [session, invitedTo]);
  useLeavingWithChat(conversationId);
  const { videoId } = useSyncExternalStore(session.onChange, session.state);

  function start(chosen: string) {
    session.choose(chosen);
    inviteToWatch(conversationId, userId, chosen).catch((error: unknown) =>
      console.warn('[watch] Could not invite the chat:', error),
    );
  }

  function react(emoji: string) {
    throwUp({ emoji, name: t('chat', 'you') });
    session.react({ emoji, name });
  }

  return (
    <Screen scrollable withKeyboard contentContainerStyle={styles.page}>
      <View style={[styles.stage, { height }]}>
        <WatchStage session={session} />
        <FlyingReactions reactions={flying} rise={0.8 * height} onEnd={land} />
      </View>
      <View style={styles.below}>
        <View style={styles.about}>
          <Info session={session} />
          <Title key={videoId} videoId={videoId} />
        </View>
        <View style={styles.reactions}>
          {REACTIONS.map((emoji) => (
            <AnimatedPressable
              key={emoji}
              aria-label={t('watch', 'reactWith', { emoji })}
              activeScale={0.88}
              onPress={() => react(emoji)}
              style={[
                styles.reaction,
                { backgroundColor: theme.surfaceRaised },
              ]}
            >
              <Text allowFontScaling={false} style={styles.emoji}>
                {emoji}
              </Text>
            </AnimatedPressable>
          ))}
        </View>
        <LinkRow hasVideo={videoId !== null} onStart={start} />
        <Text style={[styles.hint, { color: theme.textSecondary }]}>
          {t('watch', 'hint')}
        </Text>
      </View>
    </Screen>
  );
}

/** Whoever isn't in the chat any more steers nothing there. */
function useLeavingWithChat(conversationId: string): void {
  const goBack = useStableCallback(useGoBack());
  useEffect(
    () =>
      followChat(conversationId, () => {
        readMembership(conversationId)
          .then((membership) => {
            if (membership !== 'in') goBack();
          })
          .catch((error: unknown) =>
            console.warn('[watch] Could not read the chat:', error),
          );
      }),
    [conversationId, goBack],
  );
}

function Info({ session }: { session: WatchSession }) {
  const { t } = useTranslation();
  const theme = useTheme();
  const { viewers, news } = useSyncExternalStore(
    session.onChange,
    session.state,
  );
  const style = [styles.infoText, { color: theme.textSecondary }];
  return (
    <View style={styles.info}>
      <Icon name="people" size={16} color={theme.textSecondary} />
      <Text style={style}>{t('watch', 'watching', { count: viewers })}</Text>
      <LiveRegion style={styles.news}>
        {news && (
          <Text numberOfLines={1} style={style}>
            {`· ${t('watch', news.playing ? 'pressedPlay' : 'paused', { name: news.name })}`}
          </Text>
        )}
      </LiveRegion>
    </View>
  );
}

function Title({ videoId }: { videoId: string | null }) {
  const theme = useTheme();
  const [title, setTitle] = useState(videoId && knownTitle(videoId));
  useEffect(() => {
    if (videoId === null) return;
    let isShown = true;
    void fetchYoutubeTitle(videoId).then((found) => {
      if (isShown) setTitle(found);
    });
    return () => {
      isShown = false;
    };
  }, [videoId]);
  if (!title) return null;
  return (
    <Text
      numberOfLines={2}
      style={[styles.title, { color: theme.textPrimary }]}
    >
      {title}
    </Text>
  );
}

const styles = StyleSheet.create({
  page: { maxWidth: '100%' },
  stage: { width: '100%', overflow: 'hidden', backgroundColor: '#000000' },
  below: {
    width: '100%',
    maxWidth: layout.contentMaxWidth,
    alignSelf: 'center',
    gap: spacing.lg,
    padding: spacing.lg,
  },
  about: { gap: spacing.xs },
  info: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  infoText: { fontSize: typography.sizeSm },
  news: { flex: 1 },
  title: { fontSize: typography.sizeMd, fontWeight: typography.weightBold },
  reactions: { flexDirection: 'row', justifyContent: 'space-between' },
  reaction: {
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: 'center',
    justifyContent: 'center',
  },
  emoji: { fontSize: 24, lineHeight: 32 },
  hint: { fontSize: typography.sizeXs, textAlign: 'center' },
});
