import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import type { Message } from '../../../database/records';
import { formatSystemMessage } from '../../../messages/systemMessage';
import {
  callEntryLabel,
  isMissedCall,
  parseCallEntry,
  type CallEntry,
} from '../../../services/callEntry';
import type { IconName } from '../../../theme/iconName';
import { useTheme } from '../../../theme/ThemeProvider';
import { tint } from '../../../theme/themes';
import {
  ARABIC_LAYOUT,
  letterSpacing,
  radius,
  shadows,
  spacing,
  typography,
} from '../../../theme/tokens';
import { formatClockTime } from '../../../utils/formatDate';
import { onWallpaper } from '../wallpaper/onWallpaper';

type Props = { message: Message; isOwnMessage: boolean };

/** What nobody wrote: it stands in the middle of the chat. */
export function SystemLine({ message, isOwnMessage }: Props) {
  const theme = useTheme();
  const call = parseCallEntry(message.content);
  if (call)
    return (
      <CallLine
        entry={call}
        isOwn={isOwnMessage}
        time={formatClockTime(message.createdAt)}
      />
    );
  const words = formatSystemMessage(message.content);
  return (
    <Text style={[styles.notice, onWallpaper(theme)]}>
      {/* Names keep their letters where the words around them have no capitals. */}
      {ARABIC_LAYOUT ? words : words.toUpperCase()}
    </Text>
  );
}

function callIcon(
  { callType }: CallEntry,
  isOwn: boolean,
  isMissed: boolean,
): IconName {
  if (callType === 'video') return 'videocam';
  if (isMissed) return 'call';
  return isOwn ? 'arrow-up' : 'arrow-down';
}

type CallProps = { entry: CallEntry; isOwn: boolean; time: string };

function CallLine({ entry, isOwn, time }: CallProps) {
  const theme = useTheme();
  const isMissed = isMissedCall(entry, isOwn);
  const color = isMissed ? theme.danger : theme.brand;
  return (
    <View style={[styles.call, { backgroundColor: theme.surface }]}>
      <View style={[styles.disc, { backgroundColor: tint(color, 0.12) }]}>
        <Icon name={callIcon(entry, isOwn, isMissed)} size={15} color={color} />
      </View>
      <Text
        style={[
          styles.label,
          { color: isMissed ? theme.danger : theme.textPrimary },
        ]}
      >
        {callEntryLabel(entry, isOwn)}
      </Text>
      <Text style={[styles.time, { color: theme.textSecondary }]}>{time}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: {
    alignSelf: 'center',
    maxWidth: '91%',
    marginVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: 3,
    borderRadius: radius.md,
    textAlign: 'center',
    fontSize: 11,
    lineHeight: 16,
    fontWeight: '700',
    letterSpacing: letterSpacing(0.3),
  },
  call: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
    gap: spacing.sm,
    maxWidth: '91%',
    marginVertical: spacing.sm,
    paddingStart: 5,
    paddingEnd: spacing.md,
    paddingVertical: 5,
    borderRadius: radius.pill,
    ...shadows.subtle,
  },
  disc: {
    width: 28,
    height: 28,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: { flexShrink: 1, fontSize: typography.sizeSm, fontWeight: '600' },
  time: { fontSize: 12 },
});
