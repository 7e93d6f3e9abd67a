import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import {
  CALL_ISSUES,
  type CallIssue,
  rateCall,
  useCallRatingStore,
} from '../../calls/callReports';
import { type CallType, useCallStore } from '../../calls/callStore';
import { useRoomStore } from '../../calls/rooms/roomStore';
import { Button } from '../../components/Button';
import { Chip } from '../../components/Chip';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { Sheet } from '../../components/Sheet';
import { SheetTitle } from '../../components/SheetTitle';
import { Unfolding } from '../../components/Unfolding';
import { useTranslation } from '../../i18n';
import { haptics } from '../../platform/haptics';
import { showToast } from '../../store/toasts';
import { useTheme } from '../../theme/ThemeProvider';
import { palette, spacing, typography } from '../../theme/tokens';

const STARS = [1, 2, 3, 4, 5];
/** With so many there is nothing left to ask. */
const CONTENT = 4;

const VIDEO_ISSUES: readonly CallIssue[] = ['video_froze', 'video_blurry'];
// `Object.keys` forgets which they are.
const ISSUES = Object.keys(CALL_ISSUES) as CallIssue[];
const VOICE_ISSUES = ISSUES.filter((issue) => !VIDEO_ISSUES.includes(issue));

/** Asks how the last call was, over any screen, unless there is another by then. */
export function CallRatingSheet() {
  const { t } = useTranslation();
  const question = useCallRatingStore(({ pending }) => pending);
  const clear = useCallRatingStore((state) => state.clear);
  const isInCall = useCallStore(({ status }) => status !== 'idle');
  const isInRoom = useRoomStore(
    ({ status, invite }) => status !== 'idle' || invite !== null,
  );
  const isBusy = isInCall || isInRoom;
  useEffect(() => {
    if (question && isBusy) clear();
  }, [question, isBusy, clear]);

  function send(stars: number, issues: CallIssue[]): void {
    if (question) rateCall(question.reportId, stars, issues).catch(() => {});
    clear();
    showToast(t('call', 'thanks'), 'success');
  }

  return (
    <Sheet
      visible={question !== null && !isBusy}
      label={t(
        'call',
        question?.callType === 'video' ? 'howWasVideo' : 'howWasVoice',
      )}
      onClose={clear}
      closeLabel={t('call', 'notNow')}
    >
      {question && (
        <RatingQuestion
          key={question.reportId}
          callType={question.callType}
          peerName={question.peerName}
          onSend={send}
          onClose={clear}
        />
      )}
    </Sheet>
  );
}

type Props = {
  callType: CallType;
  peerName: string;
  onSend: (stars: number, issues: CallIssue[]) => void;
  onClose: () => void;
};

function RatingQuestion({ callType, peerName, onSend, onClose }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [stars, setStars] = useState(0);
  const isVideo = callType === 'video';

  function choose(count: number): void {
    haptics.selection();
    setStars(count);
    if (count >= CONTENT) onSend(count, []);
  }

  return (
    <View style={styles.content}>
      <View style={styles.heading}>
        <SheetTitle>
          {t('call', isVideo ? 'howWasVideo' : 'howWasVoice')}
        </SheetTitle>
        <Text
          numberOfLines={1}
          style={[styles.name, { color: theme.textSecondary }]}
        >
          {t('call', 'withName', { name: peerName })}
        </Text>
      </View>
      <View>
        <View
          role="radiogroup"
          aria-label={t('call', 'rating')}
          style={styles.stars}
        >
          {STARS.map((count) => (
            <Pressable
              key={count}
              role="radio"
              aria-checked={count === stars}
              aria-label={
                count === 1
                  ? t('call', 'oneStar')
                  : t('call', 'manyStars', { count })
              }
              onPress={() => choose(count)}
              style={({ pressed }) => [styles.star, pressed && styles.pressed]}
            >
              <Icon
                name={count <= stars ? 'star' : 'star-outline'}
                size={36}
                color={count <= stars ? palette.warning : theme.textTertiary}
              />
            </Pressable>
          ))}
        </View>
        {stars > 0 && stars < CONTENT && (
          <Unfolding>
            <Issues
              issues={isVideo ? ISSUES : VOICE_ISSUES}
              onSend={(chosen) => onSend(stars, chosen)}
            />
          </Unfolding>
        )}
      </View>
      <Button variant="ghost" label={t('call', 'notNow')} onPress={onClose} />
    </View>
  );
}

type IssuesProps = {
  issues: readonly CallIssue[];
  onSend: (chosen: CallIssue[]) => void;
};

function Issues({ issues, onSend }: IssuesProps) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<CallIssue[]>([]);
  const toggle = (issue: CallIssue) =>
    setChosen((before) =>
      before.includes(issue)
        ? before.filter((one) => one !== issue)
        : [...before, issue],
    );
  return (
    <View style={styles.issues}>
      <Text style={[styles.question, { color: theme.textPrimary }]}>
        {t('call', 'whatWentWrong')}
      </Text>
      <View style={styles.chips}>
        {issues.map((issue) => (
          <Chip
            key={issue}
            isTick
            label={t('call', CALL_ISSUES[issue])}
            active={chosen.includes(issue)}
            onPress={() => toggle(issue)}
          />
        ))}
      </View>
      <Button label={t('call', 'send')} onPress={() => onSend(chosen)} />
    </View>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: spacing.xl, gap: spacing.lg },
  heading: { alignItems: 'center', gap: spacing.xs },
  name: { fontSize: typography.sizeSm },
  stars: { flexDirection: 'row', justifyContent: 'center' },
  star: { padding: spacing.sm },
  pressed: { opacity: 0.6 },
  issues: { gap: spacing.md, paddingTop: spacing.lg },
  question: {
    textAlign: 'center',
    fontSize: typography.sizeMd,
    fontWeight: '600',
  },
  chips: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: spacing.sm,
  },
});
