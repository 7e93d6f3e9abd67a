import { StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useToday } from '../../../components/useToday';
import { useTranslation } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { useAuthStore } from '../../../services/authStore';
import { tint } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { typography } from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import { audienceSummary } from '../privacy/audienceSummary';
import { useStatusPrivacyStore } from '../privacy/statusPrivacyStore';
import { openStatusesOf } from './AuthorRow';
import { FeedRow } from './FeedRow';
import { useStatusFeed } from './feedStore';
import { SegmentedRing } from './SegmentedRing';

type Props = { onAdd: () => void; onPrivacy: () => void };

const RING = 58;

/** What one shares oneself, and the way to share more. */
export function OwnRow({ onAdd, onPrivacy }: Props) {
  const { t } = useTranslation();
  useToday(); // The time is written from it.
  const { mine, state } = useStatusFeed();
  const [newest] = mine;

  function lineOf(): string {
    if (!newest) return state === 'loading' ? '' : t('updatesTab', 'tapToAdd');
    const time = formatListTime(newest.createdAt);
    return mine.length > 1
      ? `${t('updatesTab', 'updatesCount', { count: mine.length })} · ${time}`
      : time;
  }
  return (
    <FeedRow
      testID="own-status"
      label={
        newest ? t('updatesTab', 'viewMyStatus') : t('updates', 'addToMyStatus')
      }
      title={t('updates', 'myStatus')}
      line={lineOf()}
      end={<Audience onPress={onPrivacy} />}
      onPress={() => (newest ? openStatusesOf(newest.authorId) : onAdd())}
      face={<OwnFace count={mine.length} onAdd={onAdd} />}
    />
  );
}

function OwnFace({ count, onAdd }: { count: number; onAdd: () => void }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const profile = useAuthStore((state) => state.profile);
  const face = { name: profile?.displayName || 'Me', url: profile?.avatarUrl };
  return (
    <View style={styles.face}>
      <View style={styles.seenOnly}>
        {count > 0 ? (
          <SegmentedRing
            {...face}
            size={RING}
            count={count}
            unseen={0}
            color={theme.brand}
            seenColor={tint(theme.brand, 0.4)}
          />
        ) : (
          <Avatar {...face} size={52} />
        )}
      </View>
      <Pressable
        testID="add-status"
        aria-label={t('updates', 'addToMyStatus')}
        reach={6}
        onPress={onAdd}
        style={({ pressed }) => [
          styles.plus,
          {
            borderColor: theme.background,
            backgroundColor: pressed ? theme.brandPressed : theme.brand,
          },
        ]}
      >
        <Icon name="add" size={15} color={theme.textInverse} />
      </Pressable>
    </View>
  );
}

function Audience({ onPress }: { onPress: () => void }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { audience, members, loaded } = useStatusPrivacyStore();
  if (!loaded) return null;
  const summary = audienceSummary(audience, members);
  return (
    <Pressable
      aria-label={t('updatesTab', 'statusPrivacy')}
      accessibilityHint={summary}
      reach={8}
      onPress={() => {
        haptics.selection();
        onPress();
      }}
      style={({ pressed }) => [styles.room, pressed && styles.pressed]}
    >
      <Text numberOfLines={1} style={[styles.audience, { color: theme.brand }]}>
        {summary}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  face: {
    width: RING,
    height: RING,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  seenOnly: { pointerEvents: 'none' },
  plus: {
    position: 'absolute',
    end: -3,
    bottom: -3,
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 2.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  // In large letters it leaves the title some, too.
  room: { maxWidth: '65%' },
  pressed: { opacity: 0.6 },
  audience: {
    fontSize: typography.sizeXs,
    fontWeight: typography.weightSemibold,
  },
});
