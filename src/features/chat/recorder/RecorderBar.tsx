import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';

import { Icon } from '../../../components/Icon';
import { keepsFocus } from '../../../components/keepsFocus';
import { useTranslation } from '../../../i18n';
import { formatDuration } from '../../../media/formats';
import type { TypingState } from '../../../services/ownTyping';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typography } from '../../../theme/tokens';
import { Blinking } from './Blinking';
import { type ChatRecorder, hasBar } from './chatRecorder';
import { BUTTON_WIDTH, type Drag } from './drag';
import { Duration, Elapsed } from './Elapsed';
import { LockedBar } from './LockedBar';
import { LockHint } from './LockHint';
import { SlideHint } from './SlideHint';
import { useWhileRecording } from './useChatRecorder';

type Props = {
  recorder: ChatRecorder;
  drag: Drag;
  sendTyping: (state: TypingState) => void;
};

/** Lies over the field, which stays where it is, and its keyboard with it. */
export function RecorderBar({ recorder, ...props }: Props) {
  const isThere = useStore(recorder.store, hasBar);
  const isRunning = useStore(recorder.store, ({ phase }) => phase !== 'idle');
  if (!isThere) return null;
  return (
    <View {...keepsFocus} style={styles.bar}>
      {isRunning ? (
        <Running recorder={recorder} {...props} />
      ) : (
        <Waiting recorder={recorder} />
      )}
    </View>
  );
}

function Running({ recorder, drag, sendTyping }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { phase, since, isViewOnce } = useStore(recorder.store);
  useWhileRecording(recorder, since !== null, sendTyping);
  if (phase === 'holding')
    return (
      <>
        <View style={[styles.held, { backgroundColor: theme.surfaceRaised }]}>
          <Blinking>
            <Icon name="mic" size={22} color={theme.danger} />
          </Blinking>
          <Elapsed since={since} />
          <SlideHint drag={drag} />
        </View>
        <LockHint drag={drag} />
      </>
    );
  return (
    <LockedBar
      isViewOnce={isViewOnce}
      onViewOnce={recorder.setViewOnce}
      onDelete={() => recorder.end('delete')}
      onSend={() => recorder.end('send')}
    >
      <Blinking>
        <View style={[styles.dot, { backgroundColor: theme.danger }]} />
      </Blinking>
      <Elapsed since={since} />
      <Text
        numberOfLines={1}
        style={[styles.state, { color: theme.textSecondary }]}
      >
        {t('sheets', 'recording')}
      </Text>
    </LockedBar>
  );
}

function Waiting({ recorder }: Pick<Props, 'recorder'>) {
  const theme = useTheme();
  const recording = useStore(recorder.store, ({ waiting }) => waiting[0]);
  if (!recording) return null;
  return (
    <LockedBar
      isViewOnce={recording.isViewOnce}
      onViewOnce={recorder.setViewOnce}
      onDelete={() => recorder.deleteWaiting(recording)}
      onSend={() => recorder.sendWaiting(recording)}
    >
      <Icon name="mic" size={20} color={theme.textSecondary} />
      <Duration text={formatDuration(recording.durationMs ?? 0)} />
    </LockedBar>
  );
}

const styles = StyleSheet.create({
  bar: {
    ...StyleSheet.absoluteFill,
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: spacing.sm,
    paddingHorizontal: spacing.sm,
  },
  held: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    height: layout.touchTarget,
    marginEnd: BUTTON_WIDTH + spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: layout.touchTarget / 2,
  },
  dot: { width: 10, height: 10, borderRadius: 5 },
  state: { flexShrink: 1, fontSize: typography.sizeSm },
});
